#pragma once

#include <memory>

#include "platform/command/KIVCommand.h"
#include "product/interfaces/KIVPrdTypes.h"

class KIVNotification;
KIV_DECLARE(KIVPrdListCxManager)

KIV_DECLARE(KIVConnectorEventDispatcher)

/// Collects the events of connectors, and delivers them together at the end of the transaction or
/// earlier. When a transaction is taken back, its events are dropped.
class KIVConnectorEventDispatcher : public KIVCommand {
  KIV_CLASS(KIVConnectorEventDispatcher)

 public:
  KIVConnectorEventDispatcher();
  ~KIVConnectorEventDispatcher() override;

  /// Queues an object that is to be told of an event. Ignores a null object; the notification may
  /// be null.
  void AddConnection(KIVBaseUnknown* object, DispatchType type, KIVNotification* notification);

  /// Holds back the events of a type until the matching DispatchEvent, or the end of the
  /// transaction.
  void AddRef(DispatchType type);
  using KIVBaseUnknown::AddRef;

  /// Delivers the events of a type, unless an outer caller still holds them back.
  void DispatchEvent(DispatchType type);

  /// The queues (borrowed); null before the first event.
  KIVListPtrKIVPrdListCxManager* GetListOfManager();

  /// Takes the pending warning message, and answers its number. 0 when none is pending.
  int GetWarningMessageNumber();

  /// Makes a warning message pending. Does nothing while another one is pending.
  void SetWarningMessageNumber(int number);

  /// Drops all queued events, and takes back all calls of AddRef.
  void RemoveCBOnEndTransaction();

 private:
  friend void KIVConnectorDispatchEvent(KIVCommand*, int, void*);

  static constexpr int kTypeCount = 3;

  void AddCBOnEndTransaction();
  void DeliverAll();
  KIVPrdListCxManager* GetManager(DispatchType type) const;
  bool IsIdle() const;
  void RemoveAllConnections();
  void RemoveAllManagers();
  void TakeBack();

  std::unique_ptr<KIVListPtrKIVPrdListCxManager> m_managers;  ///< Owns them; oldest first.
  /// For each type, the calls of AddRef without their DispatchEvent. The first event in a queue
  /// also calls AddRef.
  int m_counts[kTypeCount] = {};
  int m_warningNumber = 0;
  bool m_isWarningOfTransaction = false;  ///< The current transaction has set m_warningNumber.
  bool m_isDeliveringAll = false;
};

/// The session's dispatcher (borrowed).
KIVConnectorEventDispatcher* KIVGetConnectorEventDispatcher();

/// The callback at the end of a transaction: delivers what is queued.
void KIVConnectorDispatchEvent(KIVCommand*, int, void*);
