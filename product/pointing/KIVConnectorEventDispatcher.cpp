/*
 * Queues connector events by type and delivers them when the last holder of a type lets go, or at
 * the end of the transaction. AddConnection fills a queue and subscribes to the transaction
 * callbacks; DispatchEvent lowers the count of the type and delivers at zero. DeliverAll empties
 * the queues whatever the counts say, and TakeBack first removes the entries of an undone
 * transaction. Counts, queues and the pending warning are shared by the whole session.
 */
#include "product/pointing/KIVConnectorEventDispatcher.h"

#include <algorithm>

#include "platform/command/KIVApplication.h"
#include "platform/system/KIVSessionState.h"
#include "product/pointing/KIVPrdListCxManager.h"

KIV_DEFINE_CLASS(KIVConnectorEventDispatcher, KIVCommand, KIVImplementation)

namespace {

struct ConnectorEvents {
  void BeforeSessionEnds() { dispatcher->RemoveCBOnEndTransaction(); }

  const KIVConnectorEventDispatcher_var dispatcher = KIVNew<KIVConnectorEventDispatcher>();
};

}  // namespace

KIVConnectorEventDispatcher* KIVGetConnectorEventDispatcher() {
  return KIVSessionState<ConnectorEvents>().dispatcher;
}

void KIVConnectorDispatchEvent(KIVCommand*, int, void*) {
  KIVGetConnectorEventDispatcher()->DeliverAll();
}

KIVConnectorEventDispatcher::KIVConnectorEventDispatcher()
    : KIVCommand(nullptr, "ConnectorEventDispatcher") {}

KIVConnectorEventDispatcher::~KIVConnectorEventDispatcher() { RemoveAllManagers(); }

void KIVConnectorEventDispatcher::AddConnection(KIVBaseUnknown* object, DispatchType type,
                                                KIVNotification* notification) {
  if (!object) return;
  if (!GetManager(type)) {
    if (!m_managers) m_managers = std::make_unique<KIVListPtrKIVPrdListCxManager>();
    m_managers->Append(new KIVPrdListCxManager(type));
  }
  KIVPrdListCxManager* const manager = GetManager(type);
  // The first entry of an empty queue takes one count, which DispatchEvent gives back. Without an
  // outer AddRef the count goes 0, 1, 0 and the event is delivered; with one it goes 1, 2, 1 and
  // waits for the outer DispatchEvent. During a delivery no count is taken, since the running loop
  // picks the entry up itself.
  if (manager->IsEmpty() && !manager->IsDelivering()) AddRef(type);
  manager->Append(object, notification);
  AddCBOnEndTransaction();
}

void KIVConnectorEventDispatcher::AddRef(DispatchType type) { ++m_counts[type]; }

void KIVConnectorEventDispatcher::DispatchEvent(DispatchType type) {
  // Many callers call this for a type without any event and without AddRef. The count must not
  // become negative then, or the next AddRef would hold nothing back.
  if (m_counts[type] > 0 && --m_counts[type] > 0) return;
  if (KIVPrdListCxManager* const manager = GetManager(type)) manager->Dispatch();

  const bool allClosed = std::ranges::all_of(m_counts, [](int count) { return count == 0; });
  // RemoveCBOnEndTransaction resets the counts of all types, so it must not run while another type
  // is held back. IsIdle keeps a manager from being deleted inside its own delivery.
  if (allClosed && IsIdle()) {
    RemoveCBOnEndTransaction();
    RemoveAllManagers();
  }
}

KIVListPtrKIVPrdListCxManager* KIVConnectorEventDispatcher::GetListOfManager() {
  return m_managers.get();
}

int KIVConnectorEventDispatcher::GetWarningMessageNumber() {
  return std::exchange(m_warningNumber, 0);
}

void KIVConnectorEventDispatcher::SetWarningMessageNumber(int number) {
  if (m_warningNumber != 0) return;
  m_warningNumber = number;
  m_isWarningOfTransaction = KIVApplication::IsInTransaction();
  AddCBOnEndTransaction();
}

void KIVConnectorEventDispatcher::RemoveCBOnEndTransaction() {
  if (KIVApplication* const application = KIVApplication::MainApplication()) {
    application->RemoveSubscribe(KIVTransactionEnd, this);
    application->RemoveSubscribe(KIVTransactionTakenBack, this);
  }
  RemoveAllConnections();
}

void KIVConnectorEventDispatcher::AddCBOnEndTransaction() {
  KIVApplication* const application = KIVApplication::MainApplication();
  if (!application) return;
  application->Subscribe(KIVTransactionEnd, this, this, KIVConnectorDispatchEvent);
  application->Subscribe(KIVTransactionTakenBack, this, this, [](KIVCommand*, int, void* self) {
    static_cast<KIVConnectorEventDispatcher*>(self)->TakeBack();
  });
}

void KIVConnectorEventDispatcher::DeliverAll() {
  // From here on a pending warning outlives its transaction: a later TakeBack no longer drops it.
  m_isWarningOfTransaction = false;
  if (m_isDeliveringAll) return;
  const KIVScopedValue delivering(m_isDeliveringAll, true);

  // Delivering events of one type can queue events of another type, also of one that was delivered
  // before. So the rounds go on until no event is left.
  KIVPrdListCxManager::Objects told[kTypeCount];
  for (bool hasDelivered = m_managers != nullptr; hasDelivered;) {
    hasDelivered = false;
    // The size is read again each time, because a delivery may append a manager for a new type.
    for (int i = 1; i <= m_managers->Size(); ++i) {
      KIVPrdListCxManager* const manager = (*m_managers)[i];
      // Going on to RemoveCBOnEndTransaction would clear entries that the outer delivery still has
      // to tell.
      if (manager->IsDelivering())
        return;  // The transaction ends inside a delivery, which goes on.
      if (manager->IsEmpty()) continue;
      // The set of this type is kept over all rounds, so objects told in an earlier round are
      // skipped and the loop ends even when types queue each other.
      manager->Dispatch(told[manager->GetDispatchType()]);
      hasDelivered = true;
    }
  }
  RemoveCBOnEndTransaction();
}

KIVPrdListCxManager* KIVConnectorEventDispatcher::GetManager(DispatchType type) const {
  if (!m_managers) return nullptr;
  for (KIVPrdListCxManager* const manager : *m_managers) {
    if (manager->GetDispatchType() == type) return manager;
  }
  return nullptr;
}

bool KIVConnectorEventDispatcher::IsIdle() const {
  // A warning of the current transaction needs the subscription, or TakeBack could not drop its
  // number.
  if (m_isDeliveringAll || m_isWarningOfTransaction) return false;
  return !m_managers || std::ranges::all_of(*m_managers, [](const KIVPrdListCxManager* manager) {
    return manager->IsEmpty() && !manager->IsDelivering();
  });
}

void KIVConnectorEventDispatcher::RemoveAllConnections() {
  std::ranges::fill(m_counts, 0);
  for (int i = 1; m_managers && i <= m_managers->Size(); ++i) (*m_managers)[i]->Clear();
}

// Called when a transaction is taken back. Drops the events that this transaction has queued.
// Events that were queued before it are delivered when it ends, right after this call.
void KIVConnectorEventDispatcher::TakeBack() {
  if (m_isWarningOfTransaction) m_warningNumber = 0;
  // Older entries that stay queued need no count, because DeliverAll does not look at the counts.
  std::ranges::fill(m_counts, 0);
  for (int i = 1; m_managers && i <= m_managers->Size(); ++i) (*m_managers)[i]->TakeBack();
}

void KIVConnectorEventDispatcher::RemoveAllManagers() {
  if (!m_managers) return;
  // The list is emptied first, so a call back into GetManager during the deletion finds no deleted
  // manager.
  for (KIVPrdListCxManager* const manager : std::exchange(*m_managers, {})) delete manager;
}
