#include "product/pointing/KIVPrdListCxManager.h"

#include "platform/command/KIVApplication.h"
#include "platform/system/KIVSessionState.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrsConnectorAdv.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/pointing/PrdPointing.h"
#include "product/settings/KIVPrdDevelFlags.h"

void KIVPrdListCxManager::Append(KIVBaseUnknown* object, KIVNotification* notification) {
  if (!object) return;
  m_pending.push_back({object, notification, KIVApplication::IsInTransaction()});
}

void KIVPrdListCxManager::Dispatch() {
  Objects told;
  Dispatch(told);
}

void KIVPrdListCxManager::Dispatch(Objects& told) {
  if (m_isDelivering) return;
  const KIVScopedValue delivering(m_isDelivering, true);
  const bool keepsRepeats = KIVPrdDevelFlags::ActivateNewCBForModeChange();

  // An object that was told in one round is left out of the next. So the rounds end, even when
  // objects queue each other.
  while (!m_pending.empty()) {
    Objects toldInRound;
    for (std::size_t left = m_pending.size(); left > 0 && !m_pending.empty(); --left) {
      const Entry entry = std::move(m_pending.front());
      m_pending.pop_front();
      if (entry.object->IsNull() || told.contains(entry.object)) continue;
      if (toldInRound.insert(entry.object).second || keepsRepeats) Deliver(entry);
    }
    told.merge(toldInRound);
  }
}

void KIVPrdListCxManager::Clear() {
  // Empty the queue before the objects are released: their destructors may call this queue.
  std::deque<Entry> dropped;
  dropped.swap(m_pending);
}

void KIVPrdListCxManager::TakeBack() {
  std::deque<Entry> all;
  all.swap(m_pending);
  for (const Entry& entry : all) {
    if (!entry.isOfTransaction) m_pending.push_back(entry);
  }
}

void KIVPrdListCxManager::Deliver(const Entry& entry) const {
  const KIVICstChanged_var user(entry.object);
  switch (m_type) {
    case PrdGeometryChanged:
      if (!user) break;
      if (entry.notification) {
        user->OnGeometryChanged(nullptr, entry.notification);
      } else {
        user->OnGeometryChanged(nullptr, KIVNew<KIVPrdSetWorkModeNotification>(nullptr));
      }
      break;
    case PrdReconnectOrGo:
      if (const KIVIPublicationImpacts_var impacts{entry.object}) impacts->Reconnect();
      if (user && !user->IsNull()) user->OnConnectorRemoved(nullptr);
      // another object with the name of the lost one may be added later
      PrdFollowPath(entry.object);
      break;
    case PrdUnfreeze:
      if (!entry.object->IsAKindOf("CONNECTOR")) break;
      if (const KIVIPrsConnectorAdv_var connector{entry.object}) connector->SetFrozen(false);
      break;
  }
}
