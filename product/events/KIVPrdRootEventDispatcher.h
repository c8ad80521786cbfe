#pragma once

#include <optional>

#include "platform/command/KIVCommand.h"
#include "platform/system/KIVSessionState.h"
#include "product/events/KIVPrdNotificationList.h"

KIV_DECLARE(KIVIProductInSession)
KIV_DECLARE(KIVPrdRootEventDispatcher)

/// Where the undo record of a notification goes, and whom its replay reaches.
enum PrdRecordMode {
  /// The change shows in every instance of the product's reference. The record goes to each
  /// document that holds one, except the clipboard.
  PrdForAllInstances = 0,
  /// The change shows in this product alone. The record goes to its document.
  PrdForThisProduct = 1
};

/// Where every change of a product structure is announced. Notifications are queued, each with an
/// undo record, and reach the subscribers (AddCallback, by class name) when the application's
/// transaction ends: first each of them in order, then a KIVPrdEndDispatchNotification, then a
/// KIVPrdGlobalNotification with the whole list. What a subscriber raises meanwhile is not
/// delivered, though undone with the step. Nothing is of a transaction that was taken back.
///
/// Undo, redo and renames come another way. An undo and a redo are told by each document that the
/// step wrote in: subscribe to KIVDocument::UNDO_REDO. A rename is the change of a parameter, that
/// of KIVPrdParmServices::GetInstanceNameAsLiteral: see KIVIParmEvents.
class KIVPrdRootEventDispatcher : public KIVCommand {
  KIV_CLASS(KIVPrdRootEventDispatcher)

 public:
  KIVPrdRootEventDispatcher();

  /// Queues the notification with a reference of its own, so it must not be a local variable.
  /// `mode` is a PrdRecordMode. Null empties the queue. Dropped while dispatch is off.
  void SetCurrentNotification(KIVNotification* notification, int mode);

  /// The one queued last; borrowed.
  KIVNotification* GetCurrentNotification();

  /// The same, while a further change of this step may still be told by it; else null.
  KIVNotification* GetOpenNotification() { return m_isCurrentOpen ? m_current.Get() : nullptr; }

  /// The queue itself, to be read only; null until something has been queued.
  KIVListPtrKIVNotification* GetListOfNotification();

  unsigned char GetDispatchState();
  unsigned char IsStructureUnderConstruction();

  /// While the log is locked, notifications get no undo record. Neither this pair nor the next one
  /// nests: prefer KIVPrdLogLock and KIVPrdDispatchOff.
  void LockLog();
  void UnlockLog();

  /// While dispatch is off, the queue also stays as it is at the end of a transaction.
  void SetDispatch_Off();
  void SetDispatch_On();

  /// Tell the subscribers at once, also while dispatch is off, that the structure is inconsistent
  /// for a while, and when that is over.
  HRESULT StartStructureUnderConstruction(void* data);
  HRESULT EndStructureUnderConstruction(void* data);

  /// Delivers the queued moves now; the other notifications keep waiting.
  void FlushPrdMovedNotif();

  /// These two have no effect.
  void ForcePersistent();
  void ResetPersistent();

 private:
  friend class KIVPrdLogLock;
  friend class KIVPrdDispatchOff;
  friend void KIVPrdDispatchCurrentEvent(KIVCommand*, int, void*);

  void AddCBOnEndTransaction();
  void RemoveCBOnEndTransaction();
  void DeliverQueue();
  void EmptyQueue();
  void TakeBack();
  HRESULT SetUnderConstruction(bool on, void* data);

  std::optional<KIVPrdNotificationList> m_queue;
  int m_settledCount = 0;  ///< The first of the queue, which tell of changes outside a transaction.
  KIVNotification_var m_current;
  bool m_isCurrentOpen = false;  ///< It has an undo record of this step, and nobody has heard it.
  bool m_isDispatchOn = true;
  bool m_isDelivering = false;  ///< Which is why dispatch is off.
  bool m_isLogLocked = false;
  bool m_isUnderConstruction = false;
};

/// The session's dispatcher, made at first use; borrowed and never null.
KIVPrdRootEventDispatcher* KIVPrdGetRootEventDispatcher();

/// The way to tell of a change that the views show: queues the notification for the subscribers and
/// hands it to the views, those of every instance of the product or of this one alone.
void PrdAnnounce(const KIVIProductInSession_var& product, KIVNotification* change,
                 PrdRecordMode mode = PrdForAllInstances);

/// The same for one component of several. While __InteractiveMode is 0 the caller tells the
/// subscribers of all of them together, and this tells the views alone.
void PrdAnnounceOne(const KIVIProductInSession_var& product, KIVNotification* change);

/// Makes a notification and queues it. The way to tell of what only subscribers hear.
template <class Notification, class... Arguments>
KIV_var<Notification> PrdRaise(int mode, Arguments&&... arguments) {
  auto notification = KIVNew<Notification>(std::forward<Arguments>(arguments)...);
  KIVPrdGetRootEventDispatcher()->SetCurrentNotification(notification, mode);
  return notification;
}

/// Delivers the queue; the arguments are not read. The application calls it at the end of each
/// transaction. A program without one calls it itself.
void KIVPrdDispatchCurrentEvent(KIVCommand*, int, void*);

/// While one lives, notifications are delivered but get no undo record.
class [[nodiscard]] KIVPrdLogLock {
  KIVScopedValue<bool> m_lock{KIVPrdGetRootEventDispatcher()->m_isLogLocked, true};
};

/// While one lives, notifications are dropped.
class [[nodiscard]] KIVPrdDispatchOff {
  KIVScopedValue<bool> m_off{KIVPrdGetRootEventDispatcher()->m_isDispatchOn, false};
  KIVScopedValue<bool> m_isForIt{KIVPrdGetRootEventDispatcher()->m_isDelivering, false};
};

/// While 0, subscribers do not hear of single components that are added, pasted, replaced or
/// deleted, and representations are activated without showing it: the caller does both for all of
/// them at the end. Back to 1 after every delivery of the queue.
extern unsigned char __InteractiveMode;
