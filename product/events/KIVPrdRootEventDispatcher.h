#pragma once

#include <optional>

#include "platform/command/KIVCommand.h"
#include "platform/system/KIVSessionState.h"
#include "product/events/KIVPrdNotificationList.h"

KIV_DECLARE(KIVIProductInSession)
KIV_DECLARE(KIVPrdRootEventDispatcher)

/// In which documents a notification gets an undo record, and which instances an undo updates.
enum PrdRecordMode {
  /// All instances of the product's reference show the change. Each document that has one gets a
  /// record, except the clipboard.
  PrdForAllInstances = 0,
  /// Only this product shows the change. The record goes to its document.
  PrdForThisProduct = 1
};

/// Where every change of a product structure is announced. Notifications are queued, each with an
/// undo record, and reach the subscribers (AddCallback, by class name) when the application's
/// transaction ends: first each of them in order, then a KIVPrdEndDispatchNotification, then a
/// KIVPrdGlobalNotification with the whole list. When a subscriber changes the structure meanwhile,
/// the notification of that change gets an undo record too, but is not delivered. The notifications
/// of a transaction that is taken back are dropped. Changes outside a transaction, as by a load,
/// wait for the end of the next one, if somebody listens to them already.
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

  /// Whether a notification of this class would be queued now. Outside a transaction, those that
  /// nobody has subscribed to are not. Ask this before you make one for each of a million places.
  bool Takes(const char* notification);

  /// The notification that was queued last; borrowed.
  KIVNotification* GetCurrentNotification();

  /// The current notification, when further changes of this transaction can still be added to it;
  /// otherwise null.
  KIVNotification* GetOpenNotification() { return m_isCurrentOpen ? m_current.Get() : nullptr; }

  /// The queue itself, to be read only; null until something has been queued.
  KIVListPtrKIVNotification* GetListOfNotification();

  unsigned char GetDispatchState();
  unsigned char IsStructureUnderConstruction();

  /// While the log is locked, notifications get no undo record. These calls and the next two do not
  /// nest: prefer KIVPrdLogLock and KIVPrdDispatchOff.
  void LockLog();
  void UnlockLog();

  /// While dispatch is off, no notification is queued, and the end of a transaction leaves the
  /// queue as it is.
  void SetDispatch_Off();
  void SetDispatch_On();

  /// Tell the subscribers that the structure is inconsistent from now on, and when it is consistent
  /// again. They are told at once, also while dispatch is off.
  HRESULT StartStructureUnderConstruction(void* data);
  HRESULT EndStructureUnderConstruction(void* data);

  /// Delivers the queued moves now. Other notifications stay in the queue.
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
  /// How many notifications at the front of m_queue tell of changes outside a transaction.
  int m_settledCount = 0;
  KIVNotification_var m_current;
  /// Whether m_current has an undo record of this transaction, and was not delivered yet.
  bool m_isCurrentOpen = false;
  bool m_isDispatchOn = true;
  bool m_isDelivering = false;  ///< The queue is being delivered, so dispatch is off.
  bool m_isLogLocked = false;
  bool m_isUnderConstruction = false;
};

/// The session's dispatcher, made at first use; borrowed and never null.
KIVPrdRootEventDispatcher* KIVPrdGetRootEventDispatcher();

/// Announces a change that views show. Queues the notification for the subscribers, and updates the
/// views: of all instances of the product, or of this one alone.
void PrdAnnounce(const KIVIProductInSession_var& product, KIVNotification* change,
                 PrdRecordMode mode = PrdForAllInstances);

/// Announces one of several components that change together: queues the notification and updates
/// the views, as PrdAnnounce does. While __InteractiveMode is 0 it only updates the views, and the
/// caller tells the subscribers of all components at once.
void PrdAnnounceOne(const KIVIProductInSession_var& product, KIVNotification* change);

/// Makes a notification and queues it. Use it for changes that views do not show.
template <class Notification, class... Arguments>
KIV_var<Notification> PrdRaise(int mode, Arguments&&... arguments) {
  auto notification = KIVNew<Notification>(std::forward<Arguments>(arguments)...);
  KIVPrdGetRootEventDispatcher()->SetCurrentNotification(notification, mode);
  return notification;
}

/// Delivers the queued notifications to their subscribers; the arguments are not used. The
/// application calls it at the end of each transaction. A program without an application calls it
/// itself.
void KIVPrdDispatchCurrentEvent(KIVCommand*, int, void*);

/// While an object of this class exists, notifications are delivered but get no undo record.
class [[nodiscard]] KIVPrdLogLock {
  KIVScopedValue<bool> m_lock{KIVPrdGetRootEventDispatcher()->m_isLogLocked, true};
};

/// While an object of this class exists, notifications are dropped.
class [[nodiscard]] KIVPrdDispatchOff {
  KIVScopedValue<bool> m_off{KIVPrdGetRootEventDispatcher()->m_isDispatchOn, false};
  KIVScopedValue<bool> m_isForIt{KIVPrdGetRootEventDispatcher()->m_isDelivering, false};
};

/// While 0, subscribers do not hear of single components that are added, pasted, replaced or
/// deleted, and representations are activated without showing it: the caller does both for all of
/// them at the end. Back to 1 after every delivery of the queue.
extern unsigned char __InteractiveMode;
