/*
 * Switches the geometry watch of connectors on and off and passes the news on to the objects that
 * use them. _AddCBModifGeoOncst and _RemoveCBModifGeoOncst handle one connector and lead to
 * QueueUsers or WarnAtOnce, mostly through SwitchWatch. _ManageCBModifGeoByProducts applies them
 * to a set of products by way of ModeChange, whose Finish must follow the last visit. Queued users
 * hear nothing until _DispatchConnectorEvents runs. OnGeometryChanged does not use this queue; it
 * calls the connectors directly.
 */
#include "product/connectors/PrdConnectorWatch.h"

#include <cstdio>
#include <unordered_set>
#include <vector>

#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIOsmExtendable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/connectors/PrdConnectors.h"
#include "product/events/PrdNotifications.h"
#include "product/interfaces/KIVEPrdConnectorCalls.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrdProxified.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPrsConnectorAdv.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdWalks.h"
#include "product/paths/KIVPrdVCtorsServices.h"
#include "product/pointing/KIVConnectorEventDispatcher.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

// The numbers are those that callers pass as `mode`, so renumbering would change the meaning of
// their calls.
enum Occasion { kRepresentationChanged = 0, kNewTarget = 1, kWorkModeChanged = 2 };

// Guards both entry points. The code behind them converts the connector to KIVEPrdConnectorCalls
// and calls it without a check, so a null or unsuitable object has to stop here.
bool IsConnectorFeature(const KIVIConnector_var& connector) {
  return connector && connector->Answers<KIVEPrdConnectorCalls>();
}

/// Queues the users of the connector and of its instances. A connection that only shows that of an
/// assembly below goes out of date with it, and is not told.
void QueueUsers(const KIVIConnector_var& connector, bool on, KIVNotification* notification) {
  KIVConnectorEventDispatcher* const dispatcher = KIVGetConnectorEventDispatcher();
  PrdForEachSingledOut(connector, [&](const KIVIConnector_var& instance) {
    // Leaves only this turn of the walk; the other instances are still visited.
    if (!instance) return;
    // With the flag off, each instance is unfrozen here and also queued for PrdUnfreeze, which
    // _DispatchConnectorEvents runs after the geometry events.
    if (!KIVPrdDevelFlags::ActivateNewCBForModeChange()) {
      if (const KIVIPrsConnectorAdv_var watch{instance}) watch->SetFrozen(false);
      dispatcher->AddConnection(instance, PrdUnfreeze, nullptr);
    }
    for (const KIVBaseUnknown_var& user : PrdListConnectorUsers(instance)) {
      // Users that do not answer KIVICstChanged are passed over silently.
      if (!user->Answers<KIVICstChanged>()) continue;
      dispatcher->AddConnection(user, PrdGeometryChanged, notification);
    }
  });
  (void)KIVEPrdConnectorCalls_var(connector)->SwitchDispatchEvent(on);
}

/// Whether a connection of the connector has the extension of a tolerancing application.
/// SwitchWatch then always queues the users of the connector. `result` receives the code of the
/// last search for the extension.
bool HasTolerancingUser(const KIVIConnector_var& connector, HRESULT& result) {
  for (const KIVBaseUnknown_var& connection : TakeList(connector->ListConnections())) {
    KIVICstChanged_var extension;
    if (const KIVIOsmExtendable_var other = connection) {
      result = other->GetExtension("`KIVMFRGEExtension`@` TTRSCont.feat`", IID_KIVICstChanged,
                                   extension.OutVoid());
    }
    // The search by name comes first. Only when it yields nothing are the listed extensions of the
    // connection checked by class.
    if (extension) return true;
    for (const KIVBaseUnknown_var& own : PrdListExtensions(connection, IID_KIVICstChanged)) {
      if (own->IsAKindOf("KIVMFRGEExtension")) return true;
    }
  }
  return false;
}

void WarnAtOnce(const KIVIConnector_var& connector, bool on) {
  KIVIPrsConnectorAdv_var(connector)->SendCBWarning();
  (void)KIVEPrdConnectorCalls_var(connector)->SwitchDispatchEvent(on);
}

/// Makes the connector start or stop watching its geometry, unless it has done so already, and
/// queues its users to be told.
HRESULT SwitchWatch(const KIVIConnector_var& connector, bool on, int mode,
                    KIVNotification* notification) {
  HRESULT result = KIVIPrsConnectorAdv_var(connector)->WatchGeometry(nullptr, on);
  // A work mode change queues in any case, a new target only when WatchGeometry succeeded, and a
  // changed representation not on its own account. This is settled before HasTolerancingUser runs,
  // because that may overwrite `result`.
  const bool queues =
      mode == kWorkModeChanged || (SUCCEEDED(result) && mode != kRepresentationChanged);
  // With mode 1, a failed WatchGeometry and no tolerancing user, nobody is queued. With mode 2 and
  // the same failure, the users are queued and the search is skipped.
  if (queues || HasTolerancingUser(connector, result)) QueueUsers(connector, on, notification);
  if (mode == kRepresentationChanged) WarnAtOnce(connector, on);
  return result;
}

// A connector without the mark counts as not proxified.
bool IsProxified(const KIVIConnector_var& connector) {
  const auto mark = KIVIPrdProxified_var::Existing(connector);
  return mark && mark->IsProxified();
}

/// Makes connectors start or stop watching their geometry when the work mode of their products
/// changes. Published connectors are switched at once. The connectors of instances are collected
/// first, since several may share one reference connector, which is switched once.
class ModeChange {
 public:
  // The table is borrowed, not copied, so it has to outlive this object. Null means that no modes
  // are known.
  ModeChange(int direction, const KIVHashTabKIVPrdRefProductForModeChange* modes)
      : m_direction(direction), m_modes(modes) {}

  void VisitReference(const KIVIProduct_var& product) {
    for (const KIVISpecAttrAccess_var publication :
         TakeList(KIVISpecAttrAccess_var(product)->ListValues(kPrdKeys.ASMPRODUCT_PubConnectors))) {
      if (!publication->HasValue(kPrdKeys.PUBLISHING_ToProxy)) continue;
      const KIVIConnector_var connector(publication->GetObject(kPrdKeys.PUBLISHING_Pointage));
      if (!connector) continue;
      // When everything is deferred, published connectors join those of the instances, and Finish
      // switches them with no product in the notification.
      if (m_defersAll) {
        Defer(connector);
      } else {
        // A face may be published under many names.
        if (!m_handled.insert(connector).second) continue;
        Switch(RecordOf(connector), product, kWorkModeChanged);
      }
    }
  }

  void VisitInstance(const KIVIProduct_var& product) {
    for (const KIVIConnector_var copy : TakeList(GetConnectorsFromProduct(product))) {
      const KIVIConnector_var connector(PrdReferenceObjectOf(copy));
      if (!connector) continue;
      // Finish sees only the reference connector, so the mark of the copy is carried over to it
      // here.
      if (!m_defersAll && IsProxified(copy)) KIVIPrdProxified_var(connector)->SetProxified();
      Defer(connector);
    }
  }

  /// Makes the collected connectors start or stop watching their geometry. Answers the code of the
  /// last one; E_FAIL when this object has switched no connector.
  HRESULT Finish() {
    for (const KIVPrdCtorForModeChange& record : m_deferred) {
      // A connector can be published and also belong to an instance. VisitReference has then
      // switched it already, whichever of the two products came first.
      if (m_handled.contains(record.connector)) continue;
      // Mode 2 makes SwitchWatch queue the users even if WatchGeometry fails. The remaining
      // connectors go as a new target, which queues them on success or for a tolerancing user.
      const bool alwaysQueues = m_defersAll || IsProxified(record.connector);
      Switch(record, nullptr, alwaysQueues ? kWorkModeChanged : kNewTarget);
    }
    return m_result;
  }

 private:
  KIVPrdCtorForModeChange RecordOf(const KIVIConnector_var& connector) const {
    if (const KIVIProduct_var product = m_modes ? PrdGetProductOfConnector(connector) : nullptr) {
      // Serves only as a search key: the product is filled in, and the two modes stay empty.
      KIVPrdRefProductForModeChange wanted{product->GetReferenceProduct(), {}, {}};
      if (const auto* const found = wanted.product ? m_modes->Locate(&wanted) : nullptr) {
        return {connector, found->before, found->after};
      }
    }
    // Without a recorded mode, stopping with direction -1 gives kPrdVisuMode before and an empty
    // mode after. Directions 0 and 1 leave both empty.
    return {connector, m_direction < 0 ? kPrdVisuMode : "", ""};
  }

  void Defer(const KIVIConnector_var& connector) {
    // The set rejects repeats, while the vector keeps the order of first sight. The modes are
    // copied now, so later changes to the table do not reach the record.
    if (m_deferredConnectors.insert(connector).second) m_deferred.push_back(RecordOf(connector));
  }

  void Switch(const KIVPrdCtorForModeChange& record, KIVIProduct* product, int mode) {
    const auto notification =
        KIVNew<KIVPrdSetWorkModeNotification>(product, record.before, record.after);
    // Direction 0 counts as stopping. The last switch decides the code that Finish answers.
    m_result = m_direction > 0 ? _AddCBModifGeoOncst(record.connector, mode, notification)
                               : _RemoveCBModifGeoOncst(record.connector, mode, notification);
  }

  const int m_direction;
  const KIVHashTabKIVPrdRefProductForModeChange* const m_modes;
  // Read once per object, so that the visits and Finish follow the same scheme.
  const bool m_defersAll = KIVPrdDevelFlags::ActivateNewCBForModeChange();
  // Connectors that VisitReference switched at once. Kept apart from the deferred ones, since
  // Finish skips what is in here.
  std::unordered_set<KIVIConnector_var> m_handled;
  std::unordered_set<KIVIConnector_var> m_deferredConnectors;
  std::vector<KIVPrdCtorForModeChange> m_deferred;
  HRESULT m_result = E_FAIL;
};

// Writes into the caller's own records. Direction 0 sets kPrdVisuMode without asking; otherwise
// the current work mode is read, and a failed reading leaves `after` as it was.
void NoteNewModes(const KIVHashTabKIVPrdRefProductForModeChange& modes, int direction) {
  for (KIVPrdRefProductForModeChange* const record : modes) {
    KIVUnicodeString mode = kPrdVisuMode;
    if (direction == 0 ||
        SUCCEEDED(KIVPrdWorkModeServices::CurrentWorkMode(mode, record->product))) {
      record->after = mode;
    }
  }
}

}  // namespace

KIVListValKIVBaseUnknown_var PrdListConnectorUsers(KIVIConnector* connector) {
  // The connector is used without a check and must not be null.
  KIVListValKIVBaseUnknown_var users = TakeList(connector->ListConnections());
  if (const KIVISpecAttrAccess_var attributes{connector}) {
    users.Append(TakeList(attributes->ListPointingObjects("KIVIPrdContextInput")));
  }
  users.Append(TakeList(PrdGiveInverseLinkObjects(connector, "KIVIPrdContextInput")));
  // An input may point at the connector both directly and through a publication, and would then be
  // listed twice.
  users.RemoveDuplicates();
  return users;
}

HRESULT _AddCBModifGeoOncst(const KIVIConnector_var& connector, int mode,
                            KIVPrdSetWorkModeNotification* notification) {
  if (!IsConnectorFeature(connector)) return E_FAIL;
  if (!KIVIPrsConnectorAdv_var(connector)->IsWatchful()) {
    return SwitchWatch(connector, true, mode, notification);
  }
  // The connector watches already, so only the telling is left. A changed representation is
  // announced each time; for other occasions users are queued only while dispatching is still off.
  if (mode == kRepresentationChanged) {
    WarnAtOnce(connector, true);
  } else if (!KIVEPrdConnectorCalls_var(connector)->IsDispatchEvent()) {
    QueueUsers(connector, true, notification);
  }
  return S_OK;
}

HRESULT _RemoveCBModifGeoOncst(const KIVIConnector_var& connector, int mode,
                               KIVPrdSetWorkModeNotification* notification) {
  if (!IsConnectorFeature(connector)) return E_FAIL;
  const KIVIPrsConnectorAdv_var watch(connector);
  if (watch->IsWatchful()) return SwitchWatch(connector, false, mode, notification);

  // WatchGeometry is called even though the connector is not watching, and its code is answered.
  // The telling does not depend on that code, nor on tolerancing users.
  const HRESULT result = watch->WatchGeometry(nullptr, false);
  mode == kRepresentationChanged ? WarnAtOnce(connector, false)
                                 : QueueUsers(connector, false, notification);
  return result;
}

HRESULT _ManageCBModifGeoByProducts(KIVSpecIterator* products, int direction, int dispatchNow,
                                    KIVHashTabKIVPrdRefProductForModeChange* modes) {
  if (!products) return E_FAIL;
  // Must come before the visits, because ModeChange copies the modes while it collects connectors.
  // For a negative direction, `after` stays as the caller set it.
  if (modes && direction >= 0) NoteNewModes(*modes, direction);

  ModeChange change(direction, modes);
  for (KIVBaseUnknown_var next; products->Next(next) == S_OK;) {
    const KIVIProduct_var product(next);
    // Objects that are no products are skipped and do not end the walk.
    if (!product) continue;
    SUCCEEDED(product->IsReference()) ? change.VisitReference(product)
                                      : change.VisitInstance(product);
    (void)KIVPrdVCtorsServices::ManageVCtorsCBModifGeo(product, direction);
  }
  // Connectors of instances are switched only here, so this has to precede the dispatch. Otherwise
  // their users would not be queued yet.
  const HRESULT result = change.Finish();
  if (dispatchNow) _DispatchConnectorEvents();
  return result;
}

void _GetProdListOfAllInstances(const KIVIProduct_var& product, KIVSpecIterator*& instances) {
  // If the product is no KIVISpecObject, `instances` is left untouched, so the caller should set
  // it to null beforehand.
  if (const KIVISpecObject_var feature{product}) {
    (void)KIVPrdServices::GetAllInstances(feature, instances);
  }
}

void _DispatchConnectorEvents() {
  // Geometry events go out before the unfreezing. These are the two callbacks that QueueUsers
  // queues.
  KIVGetConnectorEventDispatcher()->DispatchEvent(PrdGeometryChanged);
  KIVGetConnectorEventDispatcher()->DispatchEvent(PrdUnfreeze);
}

void KIVPrdPrivateServices::OnGeometryChanged(KIVListValKIVBaseUnknown_var& products) {
  KIVListValKIVBaseUnknown_var targets;
  for (const KIVIProduct_var product : products) {
    for (const KIVBaseUnknown_var& connector : TakeList(GetConnectorsFromProduct(product))) {
      const KIVBaseUnknown_var original(PrdReferenceObjectOf(connector));
      // Copies are replaced by their reference connector; a connector without one stands for
      // itself.
      const KIVBaseUnknown_var& target = original ? original : connector;
      if (target->Answers<KIVICstChanged>()) targets.Append(target);
    }
  }
  // Several instances can lead to the same reference connector, which should be told only once.
  targets.RemoveDuplicates();
  std::printf("ctor List To Process size = %d\n", targets.Size());

  for (const KIVIConnector_var connector : targets) {
    if (!connector || connector->IsNull()) continue;
    // Each connector gets a notification of its own, which names the product that owns it.
    const auto notification =
        KIVNew<KIVPrsVisuNotification>(PrdGetProductOfConnector(connector), nullptr);
    KIVICstChanged_var(connector)->OnGeometryChanged(connector, notification);
  }
}
