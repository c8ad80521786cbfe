/*
 * Chooses what stands for an object that a link is to point at, tells whether a link reaches its
 * target, and puts links out of date through their stamps. The choice starts from a connector,
 * looks for a publication above it and falls back on virtual connectors. The other functions ask
 * the link or its stored stamps and keep no state of their own.
 */
#include "product/links/PrdLinkServices.h"

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVLog.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/links/KIVEPrdLink.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/PrdPointing.h"
#include "product/pointing/PrdSeenStamps.h"
#include "product/publications/PrdUpperPublications.h"

namespace {

/// Modes of KIVIPrdVConnectors::RetrieveConnector.
enum Wanted { kExistingVirtual = 1, kNewVirtual = 4, kAny = 5 };

// A failed call gives an empty handle even if it has written a connector, so callers need to test
// only the handle.
KIVIConnector_var ConnectorOn(KIVIPrdVConnectors* connectors, KIVILinkableObject* object,
                              Wanted wanted) {
  KIVIConnector_var connector;
  const HRESULT result = connectors->RetrieveConnector(connector.Out(), object, wanted);
  return SUCCEEDED(result) ? connector : nullptr;
}

KIVBaseUnknown_var UppermostPublication(KIVIConnector* connector, KIVISpecObject* top) {
  KIVListValKIVBaseUnknown_var* found = nullptr;
  (void)FromConnectorToUpperPublications(connector, top, found);  // a failure leaves no list
  return PrdFirstOf(TakeList(found));
}

}  // namespace

// Candidates are tried in a fixed order: the publication, the connector found first if it is
// virtual, a virtual one that exists, and a new one only when the others have failed. With a null
// argument the result keeps its old value; on the later exits it is either empty or the answer.
HRESULT KIVPrsLinkServices::ReturnPublicationOrConnector(KIVBaseUnknown* pointing,
                                                         KIVILinkableObject* pointed,
                                                         KIVBaseUnknown_var& result) {
  if (!pointing || !pointed) return E_INVALIDARG;
  const KIVIPrdVConnectors_var connectors(pointing);
  const KIVILinkableObject_var linkable(pointing);
  result = nullptr;
  if (!connectors || !linkable) {
    KIVSysLogAbend("Unsupported case");
    return E_FAIL;
  }

  const KIVIConnector_var connector = ConnectorOn(connectors, pointed, kAny);
  if (!connector) return S_FALSE;
  const KIVISpecObject_var root(PrdGiveDocRootProduct(linkable->GetDocument()));
  if (!root) return E_FAIL;

  result = UppermostPublication(connector, root);
  if (!result && connector->Answers<KIVIVirtualConnector>()) result = connector;
  if (!result) result = ConnectorOn(connectors, pointed, kExistingVirtual);
  if (!result) result = ConnectorOn(connectors, pointed, kNewVirtual);
  return result ? S_OK : S_FALSE;
}

void KIVPrsConnectServices::InvalidateTimeStampsOfDisconnectedPrdLinks(
    KIVIPrdConnection* connection) {
  KIVListValKIVBaseUnknown_var* held = nullptr;
  if (!connection || FAILED(connection->GetLinksValue(held))) return;
  for (const KIVEPrdLink_var link : TakeList(held)) {
    if (link) link->ForgetStampsOfLostTarget();
  }
}

// Success of the call is not enough, since S_FALSE also counts as success; the handles must be
// filled too. A link of another type counts as connected without being asked. The link must not be
// empty.
bool IsLinkConnected(KIVIPrdLink_var link) {
  KIVILinkableObject_var object;
  KIVIProduct_var product;
  switch (link->GetLinkType()) {
    case PRDLinkProduct:
      return SUCCEEDED(link->ResolveProduct(product.Out())) && product;
    case PRDLinkGeometry:
      return SUCCEEDED(link->Resolve(object.Out(), product.Out(), 0)) && object && product;
    default:
      return true;
  }
}

// Sets as many blank stamps against the stored ones, for example three against three, and writes
// them only if they do not fit already, so that the link is not modified without need.
void InvalidateModifierStamps(KIVIPrdLink_var link) {
  const PrdSeenStamps stored = PrdSeenStamps::Of(link);
  PrdSeenStamps unknown;
  for (int i = 1; i <= stored.Size(); ++i) unknown.Append(PrdStamp());
  if (!unknown.Fit(stored)) (void)unknown.StoreIn(link);
}

void PrdInitPrdLinksLM(KIVIContainer_var& container) { PrdFollowMembers(container, "KIVIPrdLink"); }
