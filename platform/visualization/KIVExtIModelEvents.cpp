#include "platform/visualization/KIVExtIModelEvents.h"

#include <vector>

#include "platform/system/KIVDownCast.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVModelAudience.h"
#include "platform/visualization/KIVModelNotification.h"

KIV_DEFINE_CLASS(KIVExtIModelEvents, KIVBaseUnknown, KIVDataExtension, "KIVFeatCont")
KIV_TIE(KIVIModelEvents, KIVExtIModelEvents)
KIV_TIE(KIVIModelFather, KIVExtIModelEvents)

namespace {

// The number of the latest notification that climbed from an object to those connected above it.
// Each object notes the last one that reached it, so that none is visited twice.
unsigned long long climbs = 0;

KIVExtIModelEvents* BehaviourOf(const KIVIModelEvents_var& events) {
  return KIVDownCast<KIVExtIModelEvents>(events.Get());
}

bool ChangesLook(const KIVNotification& notification) {
  return dynamic_cast<const KIVModifyShowAttribut*>(&notification) ||
         dynamic_cast<const KIVModifyVisProperties*>(&notification);
}

// Hands a notification to the object's 3D view if the object is shown. A change of look goes to the
// view in any case: that of a reference product hands it on to the instances.
void TellView(const KIVBaseUnknown* object, const KIVNotification& notification) {
  KIVI3DGeoVisu_var view = KIVI3DGeoVisu_var::Existing(object);
  if (!view || !view->GiveRep()) view = ChangesLook(notification) ? object : nullptr;
  if (view) view->ModifyRep(notification);
}

}  // namespace

KIVExtIModelEvents::~KIVExtIModelEvents() { CutAll(); }

void KIVExtIModelEvents::Dispatch(const KIVNotification& notification) {
  if (KIVModelAudience == 0) return;
  const KIVBaseUnknown_var keptAlive(this);
  TellView(this, notification);
  Receive(notification);
}

KIVNotificationDispatcher* KIVExtIModelEvents::GetDispatcher() {
  if (!m_dispatcher) {
    m_dispatcher = new KIVNotificationDispatcher;
    ++KIVModelAudience;
  }
  return m_dispatcher;
}

void KIVExtIModelEvents::ConnectTo(KIVBaseUnknown* child) {
  KIVExtIModelEvents* const lower = BehaviourOf(child);
  if (!lower || lower == this || Connections::Find(this, m_children, lower, lower->m_fathers))
    return;
  auto* const connection = new Connections::Edge{this, lower};
  m_children.Append(connection);
  lower->m_fathers.Append(connection);
}

void KIVExtIModelEvents::DeconnectFrom(KIVBaseUnknown* child) {
  KIVExtIModelEvents* const lower = BehaviourOf(KIVIModelEvents_var::Existing(child));
  if (!lower) return;
  if (auto* const connection = Connections::Find(this, m_children, lower, lower->m_fathers)) {
    Cut(connection);
  }
}

template <class Visit>
void KIVExtIModelEvents::Climb(unsigned long long climb, const Visit& visit) {
  if (m_lastClimb == climb) return;
  m_lastClimb = climb;
  visit(*this);
  JoinFather();
  for (auto* up = m_fathers.First(); up; up = m_fathers.Next(up)) up->upper->Climb(climb, visit);
}

void KIVExtIModelEvents::Receive(const KIVNotification& notification) {
  // All listeners are collected before the first is called: a listener may connect, disconnect and
  // dispatch.
  std::vector<KIVNotificationDispatcher_var> listening;
  Climb(++climbs, [&](const KIVExtIModelEvents& events) {
    if (events.m_dispatcher) listening.emplace_back(events.m_dispatcher);
  });
  for (const KIVNotificationDispatcher_var& dispatcher : listening) {
    dispatcher->Dispatch(const_cast<KIVNotification*>(&notification));
  }
}

KIVListValKIVBaseUnknown_var* KIVExtIModelEvents::ListConnected() {
  auto* const list = new KIVListValKIVBaseUnknown_var;
  for (auto* up = m_fathers.First(); up; up = m_fathers.Next(up)) list->Append(up->upper);
  return list;
}

HRESULT KIVExtIModelEvents::ChangeComponentState(int from, int to, const void* context) {
  if (to == KIVComponentGone) CutAll();
  return KIVBaseUnknown::ChangeComponentState(from, to, context);
}

void KIVExtIModelEvents::DeconnectChildren() {
  while (m_children.First()) Cut(m_children.First());
}

void KIVExtIModelEvents::Cut(Connections::Edge* connection) {
  connection->upper->m_children.Remove(connection);
  connection->lower->m_fathers.Remove(connection);
  delete connection;
}

void KIVExtIModelEvents::CutAll() {
  DeconnectChildren();
  while (m_fathers.First()) Cut(m_fathers.First());
  if (m_dispatcher) {
    --KIVModelAudience;
    std::exchange(m_dispatcher, nullptr)->Release();
  }
}
