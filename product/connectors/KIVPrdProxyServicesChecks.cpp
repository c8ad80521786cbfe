/*
 * Checks whether the proxies of a connector family still point at what its connectors point at,
 * and makes proxies where a family lacks them. The two lists of a family run in parallel: the
 * proxy at a position belongs to the connector at the same position. For the replacement of a
 * component, GetImpactedCFForReprox collects the families that have a proxy in session, and
 * ReproxAfterReplace passes such a list on to ProxifyOnTheFly_ConnectorsFamily. That method fills
 * only the first position, and only for a family with a single connector.
 */
#include "product/pointing/KIVPrdProxyServices.h"

#include <optional>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "product/connectors/PrdConnectorFamily.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductContext.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/publications/PrdPublicationImpacts.h"

namespace {

// kStale means that the counts or a link differ. kNoCheck means that something needed for the
// comparison is missing, which says nothing about the proxies.
enum CheckResult { kConsistent = 0, kStale = 1, kNoCheck = 2 };

/// The link that the proxy of this connector must hold: the one to its geometry or, for a connector
/// of a whole component, the one to the reference of the component.
std::optional<_SEQUENCE_octet> ExpectedLink(const KIVIConnector_var& connector) {
  const KIVISpecAttrAccess_var values(connector);
  // Geometry goes first: a connector that has it is compared by that link, even when its component
  // could be found too.
  if (values && values->HasValue(kPrdKeys.CONNECTOR_ShapeConnector)) {
    return values->GetLink(kPrdKeys.CONNECTOR_ShapeConnector);
  }
  const KIVISpecObject_var instance =
      KIVPrdPrivateServices::PrdGiveFirstInstance(connector->GiveAssociatedConnectable());
  _SEQUENCE_octet link;
  // No link is an answer of its own; the caller turns it into kNoCheck, not into kStale.
  if (!instance || FAILED(instance->GetSequenceReference(link))) return std::nullopt;
  return link;
}

/// The connector families of a connection. When `object` is itself a family, answers that one
/// alone.
std::vector<PrdConnectorFamily> FamiliesOf(const KIVBaseUnknown_var& object) {
  if (object->IsAKindOf("CONNECTORSFAMILY")) return {PrdConnectorFamily(object)};
  return PrdConnectorFamily::ListOf(object);
}

/// The connector of a family that has exactly one; otherwise empty.
KIVIConnector_var OnlyConnectorOf(KIVISpecAttrAccess* family) {
  KIVISpecAttrKey* const key = kPrdKeys.CONNECTORSFAMILY_ToConnectors;
  // Connectors held directly take precedence. With two of them the answer is empty, and the
  // virtual link is not asked.
  if (family->HasValue(key)) {
    return family->GetListSize(key) == 1 ? family->GetSpecObject(key, 1) : nullptr;
  }
  const KIVIVirtualLink_var link(family);
  KIVIConnector_var connector;
  return link && SUCCEEDED(link->GetVirtualConnector(connector.Out(), 0)) ? connector : nullptr;
}

}  // namespace

int KIVPrdProxyServices::CheckConsistencyOfProxyAndConnector(KIVISpecAttrAccess_var family,
                                                             KIVListValKIVBaseUnknown_var& stale) {
  KIVISpecAttrKey* const proxies = kPrdKeys.CONNECTORSFAMILY_ToProxies;
  KIVISpecAttrKey* const connectors = kPrdKeys.CONNECTORSFAMILY_ToConnectors;
  if (!family || !family->HasValue(proxies) || !family->HasValue(connectors)) return kNoCheck;
  const int size = family->GetListSize(proxies);
  // The lists cannot be matched by position then. No proxy is named as stale, so
  // CheckAndCleanProxy deactivates none in this case.
  if (size != family->GetListSize(connectors)) return kStale;

  for (int position = 1; position <= size; ++position) {
    const KIVIProxyObject_var proxy(family->GetObject(proxies, position, IN_SESSION));
    // A proxy that is not in session ends the check for the whole family, even if earlier
    // positions matched.
    if (!proxy) return kNoCheck;
    const KIVIConnector_var connector(family->GetSpecObject(connectors, position));
    const auto link = connector ? ExpectedLink(connector) : std::nullopt;
    if (!link) return kNoCheck;
    // Anything but S_OK counts as stale, a failure included. The check stops here: with wrong
    // proxies at positions 2 and 3, only the one at 2 is appended.
    if (IsPointingAt(proxy, *link) != S_OK) {
      stale.Append(proxy);
      return kStale;
    }
  }
  return kConsistent;
}

int KIVPrdProxyServices::CheckAndCleanProxy(KIVISpecAttrAccess_var family) {
  KIVListValKIVBaseUnknown_var stale;
  const int result = CheckConsistencyOfProxyAndConnector(family, stale);
  // The list holds one proxy at most, as the check ends at the first stale one. With kConsistent
  // or kNoCheck it is empty.
  for (const KIVIProxyObject_var proxy : stale) proxy->Deactivate();
  return result;
}

void KIVPrdProxyServices::GetImpactedCFForReprox(KIVIProduct*, KIVIProduct* replaced,
                                                 KIVListValKIVBaseUnknown_var& families) {
  // The list is only an output: what the caller had in it is dropped.
  families.RemoveAll();
  KIVIProduct_var product(replaced);
  KIVListValKIVBaseUnknown_var* found = nullptr;
  CheckImpactsOnReplace(product, found);
  // A family can be met twice, as an impacted object itself and through its connection; it is
  // appended once.
  std::unordered_set<KIVISpecAttrAccess_var> seen;
  for (const KIVBaseUnknown_var& object : TakeList(found)) {
    for (const PrdConnectorFamily& family : FamiliesOf(object)) {
      const KIVISpecAttrAccess_var& attributes = family.Attributes();
      // The insertion comes first, so a family without a proxy is not looked at again either. Only
      // position 1 is asked, the one that ProxifyOnTheFly_ConnectorsFamily fills.
      if (seen.insert(attributes).second &&
          attributes->GetObject(kPrdKeys.CONNECTORSFAMILY_ToProxies, 1, IN_SESSION)) {
        families.Append(attributes);
      }
    }
  }
}

void KIVPrdProxyServices::ReproxAfterReplace(KIVIProduct* holder, KIVIProduct* newComponent,
                                             KIVListValKIVBaseUnknown_var& families) {
  if (!holder || !newComponent || families.Size() == 0) return;
  // The new component is switched to design mode before any proxy to it is made.
  if (const KIVIProductContext_var context = newComponent) context->SetWorkMode(WM_DESIGN, 1);
  for (const KIVISpecAttrAccess_var family : families) {
    // a family can be used without proxies too
    (void)ProxifyOnTheFly_ConnectorsFamily(family, holder);
  }
}

// E_FAIL is for null arguments alone. S_FALSE tells that no proxy was made, because one is there
// already, because there is no single connector, or because AddProxyToFeature did not succeed.
HRESULT KIVPrdProxyServices::ProxifyOnTheFly_ConnectorsFamily(KIVISpecAttrAccess* family,
                                                              KIVIProduct* holder) {
  if (!family || !holder) return E_FAIL;
  KIVISpecAttrKey* const key = family->GetAttrKey("_ToProxies");
  if (!key || family->GetListSize(key) == 1) return S_FALSE;
  // A family that has only a virtual connector is served here as well.
  const KIVIConnector_var connector = OnlyConnectorOf(family);
  if (!connector) return S_FALSE;
  const HRESULT result =
      AddProxyToFeature(connector->GiveReferenceObject(), holder, nullptr, family, key, 1);
  return result == S_OK ? S_OK : S_FALSE;
}

// Answers S_OK for any product, even when no family got a proxy.
HRESULT KIVPrdProxyServices::ProxifyOnTheFly_Product(KIVIProduct* product) {
  if (!product) return E_FAIL;
  for (const KIVBaseUnknown_var& connection :
       PrdConnectionsOf(TakeList(product->ListDisciplines()))) {
    for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(connection)) {
      // A family can be used without proxies too, so the result does not matter.
      (void)ProxifyOnTheFly_ConnectorsFamily(family.Attributes(), product);
    }
  }
  return S_OK;
}
