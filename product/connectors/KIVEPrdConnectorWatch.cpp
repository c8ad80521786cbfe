/*
 * Subscribes a connector to the change events of the object it points at and passes what arrives
 * on to the objects that use the connector. The subscription is one record, m_watch: _SetCallBack
 * fills it and RemoveCallBacks empties it, while WatchGeometry and IsWatchful turn to the
 * reference connector, so that copies rely on its watch. An event enters at WhenGeometryChanged,
 * which clears the cache, updates the synchronization status for a new result and goes on to
 * OnGeometryChanged. PassOn and SendCBWarning loop over the users and hold a handle on the
 * connector meanwhile, because a user that is told can remove it.
 */
#include "product/connectors/KIVEPrdConnector.h"

#include <algorithm>
#include <string_view>

#include "platform/exchange/KIVIAccessReferenceObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVISpecEvents.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "product/connectors/PrdConnectorWatch.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVIPrdGeoSynchronize.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/pointing/KIVPrdCacheServices.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/publications/PrdPublicationLinks.h"

/// Undo record: the connector has another target. An undo or redo makes it watch the target that it
/// has then.
class KIVPrdWatchModification final : public KIVSpecModification {
  KIV_CLASS(KIVPrdWatchModification)

 public:
  // The new target is read from the connector's current watch, so the record must be made after
  // the switch. In remove(), for example, the old target is saved, the callbacks go, and the
  // record then holds that target as before and nothing as after.
  KIVPrdWatchModification(KIVEPrdConnector* connector, const KIVILinkableObject_var& before)
      : m_connector(connector), m_before(before), m_after(connector->m_watch.target) {}

  void mRedo(int, KIVSetSpec&) override { Watch(m_after); }
  void mRefuse(KIVSetSpec&) override { Watch(m_before); }
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  // Goes straight to _SetCallBack, because WatchGeometry would refuse a frozen connector and send
  // a copy's call to its reference. An empty target leaves the connector without a watch.
  void Watch(const KIVILinkableObject_var& target) {
    m_connector->RemoveCallBacks();
    if (target && !m_connector->IsNull()) m_connector->_SetCallBack(target);
  }

  const KIVEPrdConnector_var m_connector;
  const KIVILinkableObject_var m_before;
  const KIVILinkableObject_var m_after;
};

KIV_DEFINE_CLASS(KIVPrdWatchModification, KIVSpecModification, KIVImplementation)

namespace {

void ResetCache(KIVIConnector* connector) {
  KIVPrdCacheServices::ResetTechnoCacheFromApplication(connector, true, "");
}

/// Bodies and sets also tell of their changes through feature events.
bool HasFeatureEvents(const KIVBaseUnknown* target) {
  constexpr std::string_view kTypes[] = {"MechanicalTool", "HybridBody", "PLVTool",
                                         "MechanicalSet"};
  // Compares the whole type name, so a type derived from one of these under another name does not
  // count.
  return std::ranges::count(kTypes, std::string_view(target->GetImpl()->IsA())) != 0;
}

/// The model events of the target or, when the target stands for another object, those of that
/// object.
KIVIModelEvents_var _GiveObjectForCB(const KIVILinkableObject_var& target) {
  const KIVIAccessReferenceObject_var standIn(target);
  if (!standIn) return target;
  // If this stays empty, _SetCallBack finds no dispatcher and the connector stays unwatched.
  KIVBaseUnknown_var behind;
  (void)standIn->GetReferenceObject(behind);
  return behind;
}

void RedrawNodeVisuOnPub(KIVIConnector* connector) {
  for (const KIVIRedrawEvent_var node :
       TakeList(PrdGiveInverseLinkObjects(connector, "KIVIPrdPublication"))) {
    // The handle is empty for a publication that has no node to redraw.
    if (node) node->Redraw();
  }
}

}  // namespace

unsigned char KIVEPrdConnector::IsWatchful() {
  // A target that was unloaded sends no events any more, so it does not count as watched.
  const KIVILinkableObject_var target = _GetReferenceCtor()->m_watch.target;
  return target && !target->IsNull();
}

unsigned char KIVEPrdConnector::IsDispatchEvent() { return _GetReferenceCtor()->m_isDispatching; }

// The flag lives on the reference connector, so switching it through one copy switches it for all
// copies.
HRESULT KIVEPrdConnector::SwitchDispatchEvent(unsigned char on) {
  _GetReferenceCtor()->m_isDispatching = on;
  return S_OK;
}

// Stopping is passed to the reference before the frozen check, and CloseYourEyes then checks the
// reference's own flag. Starting gives E_FAIL for a frozen connector or one without a target, S_OK
// when a watch exists at the end, and S_FALSE when the target offers no events.
HRESULT KIVEPrdConnector::WatchGeometry(KIVILinkableObject* pointed, unsigned char watch) {
  ResetCache(this);
  const KIVEPrdConnector_var reference = _GetReferenceCtor();
  if (!watch) return reference->CloseYourEyes();
  if (m_isFrozen) return E_FAIL;
  // The second call runs on the reference, so its frozen flag counts too, and a null target is
  // looked up from the reference instead of from this copy.
  if (reference != this) return reference->WatchGeometry(pointed, true);

  const KIVILinkableObject_var target = pointed ? KIVILinkableObject_var(pointed) : _GetPointed();
  if (!target) return E_FAIL;
  // A live watch is left as it is, even if it is on another target. KeepWatching closes the old
  // one first for that reason.
  if (!IsWatchful()) _SetCallBack(target);
  return IsWatchful() ? S_OK : S_FALSE;
}

// A frozen connector keeps its callbacks here; remove() calls RemoveCallBacks directly to get past
// this check.
HRESULT KIVEPrdConnector::CloseYourEyes() {
  if (m_isFrozen) return E_FAIL;
  RemoveCallBacks();
  ResetCache(this);
  return S_OK;
}

/// Starts to watch the geometry. If the connector has watched another object until now, stops
/// watching that.
void KIVEPrdConnector::KeepWatching(const KIVILinkableObject_var& pointed) {
  // Without this check, an object told of the removal could make the dying connector subscribe
  // again.
  if (m_isBeingRemoved) return;
  // A frozen connector refuses this step and the next one, so it keeps its old watch.
  if (m_watch.target && m_watch.target != pointed) (void)CloseYourEyes();
  if (!IsWatchful()) (void)WatchGeometry(pointed, true);  // fails for a target without events
}

void KIVEPrdConnector::_SetCallBack(const KIVILinkableObject_var& pointed) {
  RemoveCallBacks();
  const KIVIModelEvents_var events = _GiveObjectForCB(pointed);
  KIVNotificationDispatcher* const publisher = events ? events->GetDispatcher() : nullptr;
  // The old watch is already gone here and m_watch is empty, which WatchGeometry reports as
  // S_FALSE.
  if (!publisher) return;

  constexpr auto method = &KIVEPrdConnector::WhenGeometryChanged;
  m_watch = {pointed, publisher, AddCallback(this, publisher, publisher->GetConnexion(), method)};
  // The second subscription leads to the same method, so both kinds of event are handled alike.
  if (const KIVISpecEvents_var feature{pointed}; feature && HasFeatureEvents(pointed)) {
    m_watch.featureCallback =
        AddCallback(this, feature->GetImpl(), feature->GetEventName(), method);
  }
}

void KIVEPrdConnector::RemoveCallBacks() {
  // The record is emptied first, so a nested or second call finds nothing to remove. The local
  // copy keeps the target at hand, which the feature callback needs below.
  const Watch ended = std::exchange(m_watch, {});
  if (ended.modelCallback) RemoveCallback(this, ended.modelEvents, ended.modelCallback);
  if (ended.featureCallback) RemoveCallback(this, ended.target->GetImpl(), ended.featureCallback);
}

void KIVEPrdConnector::RecordWatchChange(const KIVILinkableObject_var& before) {
  // Call this after the watch has changed; an unchanged target leaves no undo record.
  if (before == m_watch.target) return;
  PrdRecordForUndo<KIVPrdWatchModification>(this, this, before);
}

void KIVEPrdConnector::WhenGeometryChanged(const char*, void*, KIVNotification* notification, void*,
                                           int) {
  if (IsNull() || !PrdConcernsGeometry(notification)) return;
  const KIVIConnector_var self(this);  // An object that is told may remove the connector.
  ResetCache(this);

  if (PrdHasNewResult(notification)) {
    const KIVILinkableObject_var pointed = _GetPointed();
    // When the connector points at the very product it belongs to, a new result ends here: the
    // cache is cleared, but the status stays and no user is told.
    if (pointed && pointed->Answers<KIVIProduct>() && pointed == GiveAssociatedConnectable())
      return;
    if (const KIVIPrdGeoSynchronize_var synchronize{this}) {
      // The first argument is false when the connector no longer finds its target.
      synchronize->UnsetSynchronizationStatus(pointed != nullptr, 0);
    }
  }
  // This switch and the dispatcher's state only hold back the telling; the cache and the status
  // have been dealt with by now.
  if (KIVIsEnvSetOnce("CONNECTOR_NO_DISPATCH")) return;
  if (KIVPrdGetRootEventDispatcher()->GetDispatchState()) OnGeometryChanged(this, notification);
}

void KIVEPrdConnector::OnGeometryChanged(KIVIConnector* connector, KIVNotification* notification) {
  if (connector) RedrawNodeVisuOnPub(connector);
  OnConnectorWarning(PrdWarnGeometryChanged, connector, nullptr, notification);
  // Cleared a second time because an object that was just told may have filled the cache again.
  ResetCache(connector);
}

// The watch that closes is that of this object, while the cache and the warning concern the
// connector passed in.
void KIVEPrdConnector::OnConnectorRemoved(KIVIConnector* connector) {
  ResetCache(connector);
  (void)CloseYourEyes();
  OnConnectorWarning(PrdWarnConnectorRemoved, connector);
}

// Tells the users of this connector about an event, then its instances for some kinds. A geometry
// change keeps the connector it came from; an init event names none, and other kinds name this
// connector.
void KIVEPrdConnector::PassOn(const PrdConnectorEvent& event) {
  const KIVIConnector_var self(this);
  const bool isChange = event.kind == PrdWarnGeometryChanged;
  if (HasPath()) ResetCache(event.connector);

  PrdConnectorEvent told = event;
  if (!isChange) told.connector = event.kind == PrdWarnInit ? nullptr : this;
  for (const KIVBaseUnknown_var& user : PrdListConnectorUsers(this)) {
    told.SendTo(user);
    // Cleared after each user, so that the next one does not meet what the previous one cached.
    if (isChange) ResetCache(event.connector);
  }

  // Only geometry changes and removals go on to the instances, and each instance gets an event
  // that names itself as the connector.
  if (!isChange && event.kind != PrdWarnConnectorRemoved) return;
  for (const KIVBaseUnknown_var& each : TakeAll(KIVSpecListInstances(this))) {
    const KIVIConnector_var instance(each);
    if (instance) PrdConnectorEvent{event.kind, instance, nullptr, event.notification}.SendTo(each);
  }
}

// Reports a geometry change without an event from the target. WarnOfRemoval uses it when a copy
// goes, so that the users look at their pointers again.
void KIVEPrdConnector::SendCBWarning() {
  const KIVIConnector_var self(this);
  for (const KIVBaseUnknown_var& user : PrdListConnectorUsers(this)) {
    // Each user gets a notification of its own, so none sees what another did to it.
    const auto notification = KIVNew<KIVPrdSetWorkModeNotification>(nullptr);
    PrdConnectorEvent{PrdWarnGeometryChanged, this, nullptr, notification}.SendTo(user);
  }
  RedrawNodeVisuOnPub(this);
}
