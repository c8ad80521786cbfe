#pragma once

#include "platform/command/KIVCommand.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVNotification)
KIV_DECLARE(KIVPrdRootEventDispatcher)

/// Where every change of a product structure is announced. Notifications are queued, each with an
/// undo record, and reach the subscribers when the application's transaction ends.
class KIVPrdRootEventDispatcher : public KIVCommand {
  KIV_CLASS(KIVPrdRootEventDispatcher)

 public:
  /// Queues the notification, with a reference of its own. Mode 0 puts the undo record into the
  /// transactions of all instances of the product's reference, mode 1 into the product's own. Null
  /// empties the queue. Dropped while dispatch is off.
  void SetCurrentNotification(KIVNotification* notification, int mode);

  /// The one raised last; borrowed.
  KIVNotification* GetCurrentNotification();

  /// The queue itself, or null; borrowed.
  KIVListPtrKIVNotification* GetListOfNotification();

  unsigned char GetDispatchState();
  unsigned char IsStructureUnderConstruction();

  /// While the log is locked, notifications get no undo record. Neither this pair nor the next one
  /// nests.
  void LockLog();
  void UnlockLog();

  void SetDispatch_Off();
  void SetDispatch_On();

  /// Tell the subscribers at once that the structure is inconsistent for a while, and when that is
  /// over.
  HRESULT StartStructureUnderConstruction(void* data);
  HRESULT EndStructureUnderConstruction(void* data);

  /// Delivers the queued moves now; the other notifications keep waiting.
  void FlushPrdMovedNotif();

  /// These two have no effect.
  void ForcePersistent();
  void ResetPersistent();
};

/// The session's dispatcher, made at first use; borrowed.
KIVPrdRootEventDispatcher* KIVPrdGetRootEventDispatcher();

/// Delivers the queue. Called at the end of a transaction.
void KIVPrdDispatchCurrentEvent(KIVCommand*, int, void*);

/// While 0, products are changed without notifications and without telling the views. Back to 1
/// after every delivery of the queue.
extern unsigned char __InteractiveMode;
