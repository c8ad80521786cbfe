#include "product/connectors/KIVConnectionExt.h"

#include <algorithm>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecServices.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/pointing/KIVPrdCacheServices.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

/// Whether the family had direct connectors, and has none but `leaving`, which may be null.
bool LosesItsLastConnector(const PrdConnectorFamily& family, KIVIConnector* leaving) {
  const int going = leaving && family.PositionOf(leaving) ? 1 : 0;
  return family.ConnectorCount() > 0 && family.HoldsExactly(going);
}

/// Whether the connection is a copy that has no ends of its own and serves the same shape feature
/// as its reference.
bool ShowsItsReference(const KIVISpecObject_var& connection, const KIVISpecObject_var& shape) {
  if (!KIVSpecCopies::IsCopy(connection)) return false;
  KIVISpecObject_var shapeThere;
  (void)FromConnectionToShape(KIVIConnection_var(connection->GetReference()), shapeThere);
  const auto isShown = [](const PrdConnectorFamily& family) {
    KIVISpecAttrKey* const ends[] = {kPrdKeys.CONNECTORSFAMILY_ToConnectors,
                                     kPrdKeys.CONNECTORSFAMILY_ToPublicNames,
                                     kPrdKeys.CONNECTORSFAMILY_TechnoPath};
    return std::ranges::none_of(ends, [&](KIVISpecAttrKey* key) {
      return KIVSpecIsLocalValue(family.Feature(), key) == S_OK;
    });
  };
  return shapeThere == shape &&
         std::ranges::all_of(PrdConnectorFamily::ListOf(connection), isShown);
}

}  // namespace

void KIVConnectionExt::OnConnectorRemoved(KIVIConnector* connector) {
  const KIVIConnection_var self(this);  // An object that is told may remove the connection.
  PrdPutOutOfDate(this);
  OnConnectorWarning(PrdWarnConnectorRemoved, connector);
  m_isBroken = false;
  if (!KIVPrdDevelFlags::ProxyForConnector()) return;

  for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(GetImpl())) {
    if (LosesItsLastConnector(family, connector)) {
      (void)KIVPrdProxyServices::RemoveProxy(family.Attributes(), /*list=*/true);
    }
    // `connector` can be null. So make the family look up its connector again, whichever one was
    // removed.
    const KIVNoLoadScope noLoad;
    const KIVIVirtualLink_var link(family.Feature());
    (void)link->SetState(KIVVirtualLinkUnresolved);
    (void)link->SetState(KIVVirtualLinkResolved);
  }
}

void KIVConnectionExt::PassOn(const PrdConnectorEvent& event) {
  const KIVISpecAttrAccess_var self(this);
  if (!self) return;
  KIVPrdCacheServices::ResetTechnoCacheFromApplication(
      event.connector, true, "Reset from KIVConnectionExt::OnConnectionWarning");
  const bool isRemoval = event.kind == PrdWarnConnectorRemoved;
  if (isRemoval) RemoveAllPublishers();

  KIVISpecObject_var shape;
  (void)FromConnectionToShape(this, shape);
  if (const KIVICstChanged_var user{shape}; user && user != self) {
    // An assembly can be shown in many places, each with a copy of this connection. The shape
    // feature is told of changed geometry and removed ends once, by the original, and not by each
    // copy. But only a copy knows which assemblies around its ends are flexible in its place, so it
    // tells of that.
    //
    // A joint holds the cover of a pump, and Line.KIVProduct has a hundred pumps. When the joined
    // face of the cover changes, the constraint of the joint hears it once
    // (Connection.TellsItsShapeOnceHoweverManyPlacesShowIt).
    const bool isKnownThere = event.kind == PrdWarnGeometryChanged || isRemoval;
    if (!isKnownThere || !ShowsItsReference(self, shape)) event.SendTo(user);
  } else {
    const KIVListValKIVBaseUnknown_var extensions =
        PrdListExtensions(GetImpl(), IID_KIVICstChanged);
    for (int i = extensions.Size(); i >= 1; --i) event.SendTo(extensions[i]);
  }

  for (const KIVBaseUnknown_var& user : TakeList(self->ListPointingObjects("KIVIPrdConnection"))) {
    if (user != self) event.SendTo(user);
  }
}
