#include "product/paths/KIVPrdVConnector.h"

#include "platform/exchange/KIVIAccessReferenceObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVIParmEvents.h"
#include "platform/math/KIVMathTransformation.h"
#include "platform/representation/KIVGeometry.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdGeoSynchronize.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/paths/KIVEPrdVCtorsMngr.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/settings/KIVPrdDevelFlags.h"

KIV_DEFINE_CLASS(KIVPrdVConnector, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIConnector, KIVPrdVConnector)
KIV_TIE(KIVICstChanged, KIVPrdVConnector)
KIV_TIE(KIVIPrdGhost, KIVPrdVConnector)
KIV_TIE(KIVIPrsConnectorAdv, KIVPrdVConnector)
KIV_TIE(KIVIVirtualConnector, KIVPrdVConnector)

namespace {

KIVListValKIVBaseUnknown_var ListPointing(const KIVBaseUnknown* connector,
                                          const char* interfaceName) {
  KIVListValKIVBaseUnknown_var answering;
  for (const KIVBaseUnknown_var& link : PrdListPointing(connector)) {
    if (link->Answers(interfaceName)) answering.Append(link);
  }
  return answering;
}

/// Calls `tell` for each object that uses a connector, from the last to the first. One of them can
/// remove another, which is then left out.
template <class I, class Tell>
void TellEach(const KIVListValKIVBaseUnknown_var& users, const Tell& tell) {
  for (int position = users.Size(); position >= 1; --position) {
    const KIV_var<I> user = users[position];
    if (user && !user->IsNull()) tell(*user.Get());
  }
}

}  // namespace

KIVListValKIVBaseUnknown_var PrdListDatedLinks(const KIVBaseUnknown* connector) {
  KIVListValKIVBaseUnknown_var links;
  KIVListValKIVBaseUnknown_var* list = &links;
  if (const KIVIDatedInverseLinks_var dated{connector}) (void)dated->ListInverseLinks(list);
  return links;
}

KIVPrdVConnector::KIVPrdVConnector(KIVIProduct_var product, KIVUnicodeString name, int number)
    : m_product(std::move(product)), m_name(std::move(name)), m_number(number) {}

unsigned char KIVPrdVConnector::IsActiveInStructure() {
  const KIVIPrdGhost_var product(m_product);
  return !IsNull() && (!product || product->IsActiveInStructure());
}

unsigned char KIVPrdVConnector::IsActive() {
  const KIVIPrdGhost_var product(m_product);
  return !IsNull() && (!product || product->IsActive());
}

KIVIConnectable_var KIVPrdVConnector::GiveAssociatedConnectable() {
  return IsAlive() ? m_product : nullptr;
}

KIVMathTransformation* KIVPrdVConnector::GiveContext() {
  const KIVIMovable_var movable(m_product);
  if (!movable) return nullptr;
  auto position = std::make_unique<KIVMathTransformation>();
  (void)movable->GetAbsPosition(*position);
  return position.release();
}

// The target

HRESULT KIVPrdVConnector::SetTargetLost(unsigned char lost) {
  m_isTargetLost = lost;
  return S_OK;
}

HRESULT KIVPrdVConnector::ResolveTarget() {
  const bool wasWatching = m_subscription != 0;
  const KIVIProduct_var reference = m_product->GetReferenceProduct();
  if (HasTargetIn(reference)) return S_OK;
  if (reference && reference != m_reference) SetTarget(nullptr);
  m_reference = reference;
  KIVBaseUnknown_var found = m_product;
  if (m_name != kPrdProductConnectorName) {
    const KIVITechnoLinkableProdToRep_var step(m_product);
    if (!step) return E_NOINTERFACE;
    if (m_name.IsEmpty()) return E_FAIL;
    const HRESULT result = step->GetObject(m_name.ConvertToWChar(), IID_IUnknown, &found.Out());
    if (FAILED(result)) return result;
  }

  // The subscription was to a target that has been unloaded since.
  SetTarget(found);
  if (wasWatching && m_target) (void)Subscribe();  // fails for a target without events
  (void)KIVIPrdGeoSynchronize_var(this)->ManageSynchronizationWhenBroken(m_target);
  return m_target ? S_OK : E_FAIL;
}

void KIVPrdVConnector::SetTarget(const KIVILinkableObject_var& target) {
  Unsubscribe();
  m_target = target;
  m_isTargetLost = !target;
}

/// Whether the geometry of the connector can be used. A connector on an assembly as a whole needs
/// everything below the assembly in design mode. A connector on a shape of the assembly only needs
/// that shape.
bool KIVPrdVConnector::IsInDesignMode() const {
  const KIVIProduct_var reference = m_product->GetReferenceProduct();
  const bool isOnAssembly = reference && !KIVPrdIsAProductFromKIVPart(reference);
  if (isOnAssembly && m_name != kPrdProductConnectorName) return true;

  KIVUnicodeString mode;
  return FAILED(KIVPrdWorkModeServices::MinimalWorkMode(mode, m_product)) || mode == "BRepMode" ||
         mode == "EditMode";
}

KIVILinkableObject_var KIVPrdVConnector::GiveReferenceObject() {
  if (!IsAlive() || !IsInDesignMode() || FAILED(ResolveTarget()) || m_isTargetLost) return nullptr;
  if (!IsWatchful()) (void)Subscribe();  // fails for a target without events
  return m_target;
}

KIVListValKIVBaseUnknown_var KIVPrdVConnector::Evaluate(const char* interfaceName,
                                                        KIVMathTransformation* context) {
  const KIVBaseUnknown_var target = GiveReferenceObject();
  const KIVIConnector_var connector(target);
  if (connector && KIVPrdDevelFlags::EvaluateByConnector()) {
    return connector->Evaluate(interfaceName, context);
  }
  if (!target || !target->Answers(interfaceName)) return {};
  const KIVBaseUnknown_var seen =
      context && target->Answers<KIVGeometry>() ? GetInstance(target, *context) : target;
  return seen ? KIVListValKIVBaseUnknown_var{seen} : KIVListValKIVBaseUnknown_var();
}

void KIVPrdVConnector::SetConnectorElement(const KIVILinkableObject_var& element) {
  const KIVPrdVConnector_var keptAlive(this);  // the manager may release this connector
  RemoveCBModifGeo();
  SetTarget(nullptr);
  if (!element) return;

  const KIV_var<KIVEPrdVCtorsMngr> manager = KIVIPrdVCtorsMngr_var(m_product);
  KIVWChar* written = nullptr;
  if (FAILED(manager->GetName(element.GetComponent(), &written))) return;
  if (FAILED(manager->RenameVirtualConnector(this, KIVWideText(written).get()))) return;
  if (m_target != element) SetTarget(element);
  for (const KIVBaseUnknown_var& each : TakeList(ListConnections())) PrdPutOutOfDate(each);
  (void)AddCBModifGeo();
}

HRESULT KIVPrdVConnector::SetName(const KIVUnicodeString& name) {
  RemoveCBModifGeo();
  m_name = name;
  SetTarget(nullptr);
  const HRESULT result = ResolveTarget();
  if (SUCCEEDED(result)) (void)AddCBModifGeo();
  return result;
}

// Watching the target

unsigned char KIVPrdVConnector::IsWatchful() {
  // A watch on a target that was unloaded hears nothing any more.
  return m_subscription != 0 && !m_target->IsNull();
}

HRESULT KIVPrdVConnector::WatchGeometry(KIVILinkableObject*, unsigned char watch) {
  if (watch) return AddCBModifGeo();
  RemoveCBModifGeo();
  return S_OK;
}

HRESULT KIVPrdVConnector::AddCBModifGeo() {
  HRESULT result = S_OK;
  if (!IsWatchful()) result = IsAlive() && SUCCEEDED(ResolveTarget()) ? Subscribe() : E_UNEXPECTED;
  SendCBWarning();
  return result;
}

void KIVPrdVConnector::RemoveCBModifGeo() {
  Unsubscribe();
  SendCBWarning();
}

HRESULT KIVPrdVConnector::Subscribe() {
  Unsubscribe();
  if (m_target->Answers<KIVICkeParm>()) {
    const KIVIParmEvents_var events(m_target);
    if (!events) return S_OK;
    m_subscription = AddCallback(
        this, events->GetPublisher(), events->GetValueChangedEvent(),
        [this](auto...) { OnTargetEvent(KIVNew<KIVResultCompletedNotification>(GetImpl())); });
    return S_OK;
  }

  KIVBaseUnknown_var watched = m_target;
  if (const KIVIAccessReferenceObject_var placed{m_target})
    (void)placed->GetReferenceObject(watched);
  const KIVIModelEvents_var events(watched);
  KIVNotificationDispatcher* const dispatcher = events ? events->GetDispatcher() : nullptr;
  if (!dispatcher) return E_UNEXPECTED;
  m_subscription = AddCallback(this, dispatcher, dispatcher->GetConnexion(),
                               [this](const char*, void*, KIVNotification* notification, void*,
                                      int) { OnTargetEvent(notification); });
  return S_OK;
}

void KIVPrdVConnector::Unsubscribe() {
  if (m_subscription != 0) RemoveCallback(this, nullptr, std::exchange(m_subscription, 0));
}

void KIVPrdVConnector::OnTargetEvent(KIVNotification* notification) {
  if (!PrdConcernsGeometry(notification) || !PrdHasNewResult(notification) || !IsAlive()) return;
  const KIVPrdVConnector_var keptAlive(this);
  const bool isGeometry = m_target != m_product;
  const KIVIPrdGeoSynchronize_var synchronization(this);
  synchronization->UnsetSynchronizationStatus(synchronization->GetGeometryAvailably(), 0);
  if (isGeometry && !KIVIsEnvSetOnce("CONNECTOR_NO_DISPATCH") &&
      KIVPrdGetRootEventDispatcher()->GetDispatchState()) {
    OnGeometryChanged(this, notification);
  }
}

// The users

KIVListValKIVBaseUnknown_var* KIVPrdVConnector::ListConnections() {
  KIVListValKIVBaseUnknown_var connections;
  TellEach<KIVIPrdLink>(PrdListDatedLinks(this), [&](KIVIPrdLink& link) {
    const auto connection = KIVIPrdConnection_var::Adopt(link.GetConnection());
    if (connection) connections.Append(connection);
  });
  connections.RemoveDuplicates();
  return connections.IsEmpty() ? nullptr : new KIVListValKIVBaseUnknown_var(std::move(connections));
}

void KIVPrdVConnector::TellUsers(const std::function<void(KIVICstChanged&)>& tell) {
  const KIVListValKIVBaseUnknown_var groups[] = {TakeList(ListConnections()),
                                                 ListPointing(this, "KIVIPrdContextInput"),
                                                 ListPointing(this, "KIVIPrdLink")};
  for (const KIVListValKIVBaseUnknown_var& users : groups) TellEach<KIVICstChanged>(users, tell);
}

void KIVPrdVConnector::OnGeometryChanged(KIVIConnector* connector, KIVNotification* notification) {
  TellEach<KIVIRedrawEvent>(ListPointing(connector, "KIVIPrdPublication"),
                            [](KIVIRedrawEvent& publication) { publication.Redraw(); });
  OnConnectorWarning(PrdWarnGeometryChanged, connector, nullptr, notification);
}

void KIVPrdVConnector::PassOn(const PrdConnectorEvent& event) {
  TellUsers([&](KIVICstChanged& user) { event.SendTo(&user); });
}

void KIVPrdVConnector::WarnOfRemoval() {
  TellUsers([](KIVICstChanged& user) {
    KIVGetConnectorEventDispatcher()->AddConnection(&user, PrdReconnectOrGo, nullptr);
  });
}

void KIVPrdVConnector::SendCBWarning() {
  const auto warning = KIVNew<KIVPrdSetWorkModeNotification>(nullptr);
  const auto warn = [&](KIVICstChanged& user) { user.OnGeometryChanged(this, warning); };
  TellEach<KIVICstChanged>(TakeList(ListConnections()), warn);
  TellEach<KIVICstChanged>(TakeList(PrdGiveInverseLinkObjects(this, "KIVIPrdContextInput")), warn);
}
