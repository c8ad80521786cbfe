/*
 * Walks the links between connectors, connections and products: upwards to the owning product, and
 * along references from a copy to its original. The small helpers for father and reference accept
 * an empty feature, so chains can be climbed until they run out. On top of them,
 * KIVPrdGetRightConnector searches the other way, for the copy that stands for a connector in a
 * given product. The remaining functions collect contexts and served features through these walks,
 * start the following of links, or remove context data.
 */
#include "product/connectors/PrdConnectors.h"

#include <unordered_set>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmNotify.h"
#include "platform/system/KIVMsgCatalog.h"
#include "product/connectors/PrdConnectorEdits.h"
#include "product/interfaces/KIVEPrdConnectorCalls.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdCtxShape.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdVConnectors.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/interfaces/KIVPathKeeperCalls.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/pointing/KIVPrdProxyConnector.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/pointing/PrdPointing.h"
#include "product/publications/PrdPublicationLinks.h"

namespace {

// An empty feature gives an empty father, which lets ProductAbove climb past the root without
// checks of its own.
KIVISpecObject_var FatherOf(const KIVISpecObject_var& feature) {
  return feature ? feature->GetFather() : nullptr;
}

/// The product that owns the connection, which is the father of its discipline. Empty when the
/// owner is no product.
KIVIProduct_var ProductAbove(const KIVISpecObject_var& connection) {
  // The search starts at the father of the connection and may pass several levels. If no
  // discipline turns up, FatherOf receives an empty feature and the answer is empty too.
  KIVISpecObject_var discipline = FatherOf(connection);
  while (discipline && !discipline->Answers<KIVIPrdDiscipline>()) discipline = FatherOf(discipline);
  return FatherOf(discipline);
}

// Like FatherOf, passes emptiness on, so loops over references end by themselves.
KIVISpecObject_var ReferenceOf(const KIVISpecObject_var& feature) {
  return feature ? feature->GetReference() : nullptr;
}

/// Whether `candidate` is a copy of `connector`, or a copy of such a copy.
bool StandsFor(KIVISpecObject_var candidate, const KIVISpecObject_var& connector) {
  for (;;) {
    // If C2 copies C1 and C1 copies C, the first turn finds C1 and goes on from there, and the
    // second finds C and answers true.
    const KIVISpecObject_var reference = candidate->GetReference();
    if (reference == connector) return true;
    const KIVIProduct_var owner = PrdGetProductOfConnector(reference);
    // Ends the climb when a feature is its own reference, when no product owns the reference, or
    // when the owner is already the father of `connector`. In the last case another connector of
    // that same product was reached.
    if (reference == candidate || !owner || owner == connector->GetFather()) return false;
    candidate = reference;
  }
}

// Answers the first match in the order of the holder's connectors.
KIVISpecObject_var FindStandIn(const KIVISpecObject_var& connector, const KIVIProduct_var& holder) {
  for (const KIVISpecObject_var candidate : TakeList(GetConnectorsFromProduct(holder))) {
    if (StandsFor(candidate, connector)) return candidate;
  }
  return nullptr;
}

// Gives an empty list when the product does not answer KIVIPrdVConnectors, so callers can loop
// over the result directly.
KIVListValKIVBaseUnknown_var ListConnectorsOfKind(const KIVIProduct_var& product, int kind) {
  KIVListValKIVBaseUnknown_var connectors;
  if (const KIVIPrdVConnectors_var manager{product})
    (void)manager->ListConnectors(connectors, kind);
  return connectors;
}

/// The feature that the connection serves, such as a constraint, or else an extension of the
/// connection. Empty when it does not answer `iid`.
KIVBaseUnknown_var ServedFeature(const KIVIConnection_var& connection, const IID& iid) {
  if (KIVISpecObject_var shape; SUCCEEDED(FromConnectionToShape(connection, shape))) {
    // A shape feature settles the matter: if it does not answer `iid`, the extensions are not
    // tried.
    return shape->Answers(iid) ? shape : nullptr;
  }
  const KIVListValKIVBaseUnknown_var extensions = PrdListExtensions(connection, iid);
  // These lists count from 1, so the index Size() is the last element: with three extensions,
  // number 3.
  return extensions.IsEmpty() ? nullptr : extensions[extensions.Size()];
}

// May append the same feature more than once; PrdGetAllExtCxIntoPrd removes the repeats at the
// end.
void CollectServedFeatures(const KIVIProduct_var& product,
                           const std::unordered_set<KIVIProduct_var>& owners, const IID& iid,
                           KIVListValKIVBaseUnknown_var& features) {
  for (const KIVIConnector_var connector : ListConnectorsOfKind(product, PrdAllConnectors)) {
    for (const KIVIConnection_var connection : TakeList(connector->ListConnections())) {
      // `owners` holds reference products, so a connection counts only if one of them owns it
      // directly.
      if (!owners.contains(PrdGetProductOfConnection(connection))) continue;
      const KIVBaseUnknown_var feature = ServedFeature(PrdGetConnectionReference(connection), iid);
      if (feature) features.Append(feature);
    }
  }
}

// PrdCleanCtxData shows this just before it gives up for want of an active shape.
void WarnOfMissingShape() {
  const auto box = KIVNew<KIVFrmNotify>(KIVApplicationFrame::GetMainWindow(), "Notif");
  box->DisplayBlocked(KIVMsgCatalog::BuildMessage("KIVWarningCatalog", "IsolateAssemblyWarning"),
                      "Information");
}

}  // namespace

unsigned char KIVPrdServices::AreSameConnectors(KIVIConnector* first, KIVIConnector* second) {
  // Two null pointers count as the same connector, one null pointer and a real connector do not.
  if (!first || !second) return first == second;
  if (first->IsEqual(second)) return true;
  // From here on, two distinct objects may still count as the same, but only if they belong to the
  // same connectable.
  if (first->GiveAssociatedConnectable() != second->GiveAssociatedConnectable()) return false;

  const KIVILinkableObject_var firstTarget = first->GiveReferenceObject();
  const KIVILinkableObject_var secondTarget = second->GiveReferenceObject();
  // One target is enough to decide: a connector with a target differs from one without. Only when
  // neither has one are the unwrapped connectors compared.
  if (firstTarget || secondTarget) return firstTarget == secondTarget;
  return PrdUnwrapped(first) == PrdUnwrapped(second);
}

KIVIConnector_var KIVAsmGetReferenceCtor(const KIVIConnector_var& connector) {
  // Virtual connectors stand for themselves; their references are not followed.
  if (connector && connector->Answers<KIVIVirtualConnector>()) return connector;
  KIVISpecObject_var belowTop;
  // `belowTop` trails one step behind `top`. For a chain A, B, C, in which C has no reference, the
  // answer is B; for A, B it is A. A connector without a reference gives an empty answer.
  KIVISpecObject_var top(connector);
  while (const KIVISpecObject_var above = ReferenceOf(top)) belowTop = std::exchange(top, above);
  return belowTop;
}

HRESULT KIVPrdGetRightConnector(const KIVISpecObject_var& connector, const KIVIProduct_var& product,
                                KIVISpecObject_var& right) {
  KIVDocument* const document = PrdDocumentOf(connector);
  if (!document || !PrdDocumentOf(product)) return E_FAIL;
  if (document == PrdDocumentOf(product)) {
    const KIVIProduct_var owner = PrdGetProductOfConnector(connector);
    // `connector` serves as it is only if an instance owns it and that instance shares an ancestor
    // with `product`. Otherwise a copy is searched for below.
    if (owner && !PrdIsReference(owner) && PrdFindCxCtorCommonAncestor(owner, product)) {
      right = connector;
      return S_OK;
    }
  }

  const KIVIProduct_var father(connector->GetFather());
  if (!father) return E_FAIL;
  KIVIProduct_var holder = father->FindInstance(product);
  // Without such an instance, the product itself is searched.
  if (!holder) holder = product;
  KIVISpecObject_var found = FindStandIn(connector, holder);
  // The copies may not exist yet in a product that is not synchronized. Its connectors are then
  // brought up to date, and the search is repeated once.
  if (!found && !KIVISpecObject_var(product)->IsSynchronized()) {
    (void)KIVSpecSynchronizeAttribute(KIVISpecObject_var(holder), kPrdKeys.ASMPRODUCT_Connectors);
    found = FindStandIn(connector, holder);
  }
  if (!found) return E_FAIL;
  right = found;
  // S_FALSE passes SUCCEEDED, so a caller that must know whether the connector was replaced has to
  // compare with S_OK. On failure `right` is not touched.
  return S_FALSE;
}

HRESULT FromConnectionToShape(KIVIConnection* connection, KIVISpecObject_var& shape) {
  const KIVISpecAttrAccess_var attributes(connection);
  // `shape` is overwritten in either case and is empty after a failure.
  shape = attributes ? attributes->GetSpecObject(kPrdKeys.CONNECTION_ShapeConnector) : nullptr;
  return shape ? S_OK : E_FAIL;
}

HRESULT ValuateConnectionShape(const KIVIConnection_var& connection,
                               const KIVISpecObject_var& shape) {
  const KIVISpecAttrAccess_var attributes(connection);
  // An empty shape is refused, so this function cannot clear the attribute.
  if (!attributes || !shape) return E_FAIL;
  const HRESULT result = attributes->SetSpecObject(kPrdKeys.CONNECTION_ShapeConnector, shape);
  if (FAILED(result)) return result;
  // Limits the synchronization to the one attribute that changed. Its code is ignored: S_OK says
  // only that the attribute was set.
  const KIVListValKIVISpecAttrKey_var changed{kPrdKeys.CONNECTION_ShapeConnector};
  (void)attributes->SynchronizeKeys(&changed);
  return S_OK;
}

HRESULT KIVPrdServices::GiveReferenceObject(const KIVIConnector_var& connector,
                                            KIVILinkableObject_var& target) {
  const KIVEPrdConnectorCalls_var calls(connector);
  if (!calls) return E_FAIL;
  // The call answers the former flag, which is put back right after the target is read. Nothing
  // may return in between, or the connector would keep the changed flag.
  const unsigned char wasRestricted = calls->SetNoRestrictionFlag(0);
  target = connector->GiveReferenceObject();
  (void)calls->SetNoRestrictionFlag(wasRestricted);
  return target ? S_OK : E_FAIL;
}

KIVIProduct_var PrdGetProductOfConnection(const KIVIConnection_var& connection) {
  return ProductAbove(connection);
}

KIVIProduct_var PrdGetProductOfNewConnection(const KIVIPrdConnection_var& connection) {
  return ProductAbove(connection);
}

KIVIConnection_var PrdGetConnectionReference(const KIVIConnection_var& connection) {
  // A connection already owned by a reference product is answered itself. The result is empty when
  // the references run out before such a product is reached.
  KIVIConnection_var found = connection;
  while (found && !PrdIsReference(PrdGetProductOfConnection(found))) found = ReferenceOf(found);
  return found;
}

KIVIPrdConnection_var PrdGetConnectionReference2(const KIVIPrdConnection_var& connection) {
  // What also answers KIVIConnection takes the path above; the loop below does the same climb for
  // the other connections.
  if (const KIVIConnection_var plain{connection}) return PrdGetConnectionReference(plain);
  KIVIPrdConnection_var found = connection;
  while (found && !PrdIsReference(PrdGetProductOfNewConnection(found))) {
    found = ReferenceOf(found);
  }
  return found;
}

KIVListValKIVBaseUnknown_var PrdConnectionsOf(const KIVListValKIVBaseUnknown_var& disciplines) {
  KIVListValKIVBaseUnknown_var all;
  for (const KIVIPrdDiscipline_var discipline : disciplines) {
    // Reset on each turn, so that an empty discipline does not hand the list of the one before to
    // TakeList again.
    KIVListValKIVBaseUnknown_var* connections = nullptr;
    if (discipline) (void)discipline->ListConnections(connections, "KIVIConnection");
    all.Append(TakeList(connections));
  }
  return all;
}

void KIVPrdServices::InitInverseLinksOnDesignMode(const KIVIProduct_var& product) {
  // A product without a document is passed over silently.
  if (KIVDocument* const document = PrdDocumentOf(product)) PrdFollowPathsIn(document);
}

void KIVPrdServices::InitPrdInverseLinks(const KIVIProduct_var& product, int mode) {
  if (!product) return;
  // Mode 0 skips the paths of the connections; the publication links are set up in either case.
  if (mode != 0) {
    for (const KIVPathKeeperCalls_var connection :
         PrdConnectionsOf(TakeList(product->ListDisciplines()))) {
      if (connection) connection->FollowPath();
    }
  }
  // The list starts with the product itself, so that it already counts as visited.
  KIVListValKIVBaseUnknown_var visited{product};
  PrdInitPublicationLinks(product, visited, 0);
}

// Repeats are not removed: a context whose inputs point at two connectors of the product is
// appended twice.
void PrdGetAllCxtProdFromBaseProduct(const KIVIProduct_var& product,
                                     KIVListValKIVBaseUnknown_var& contexts) {
  const KIVIConnectable_var connectable(product);
  if (!connectable) return;
  const auto addContextsOf = [&](KIVListValKIVBaseUnknown_var* pointing) {
    for (const KIVIPrdContextInput_var input : TakeList(pointing)) {
      KIVIProduct_var context;
      if (input) (void)input->GetContext(context.Out());
      // The product is left out of its own contexts, and so are inputs that have none.
      if (context && context != product) contexts.Append(context);
    }
  };
  for (const KIVISpecAttrAccess_var connector : TakeList(connectable->ListConnectors(nullptr))) {
    if (connector) addContextsOf(connector->ListPointingObjects("KIVIPrdContextInput"));
  }
  // Virtual connectors are handled separately, because their inputs come from
  // KIVIDatedInverseLinks rather than from pointing objects.
  for (const KIVIDatedInverseLinks_var links :
       ListConnectorsOfKind(product, PrdVirtualConnectors)) {
    if (!links) continue;
    // This list is handed over to addContextsOf, which passes it to TakeList, so it must not be
    // used after that call.
    auto* pointing = new KIVListValKIVBaseUnknown_var;
    (void)links->ListInverseLinks(pointing);
    addContextsOf(pointing);
  }
}

HRESULT PrdGetAllExtCxIntoPrd(KIVListValKIVBaseUnknown_var*& connections, KIVIProduct* product,
                              const KIVListValKIVBaseUnknown_var& products, const IID& iid) {
  if (!product) return E_UNEXPECTED;
  std::unordered_set<KIVIProduct_var> owners;
  for (const KIVIProduct_var given : products) {
    // Instances are reduced to their reference, so several instances of one product give a single
    // owner.
    if (given) owners.insert(given->GetReferenceProduct());
  }
  // A connection without a product has an empty owner. With a null entry in the set, it would pass
  // for one of those sought.
  owners.erase(nullptr);

  KIVListValKIVBaseUnknown_var structure{product};
  structure.Append(TakeList(product->GetAllChildren("KIVIProduct")));
  // A list given by the caller is extended; otherwise a new one is created, which the caller then
  // holds. After E_UNEXPECTED the pointer is unchanged.
  if (!connections) connections = new KIVListValKIVBaseUnknown_var;
  for (const KIVIProduct_var each : structure) {
    CollectServedFeatures(each, owners, iid, *connections);
    // A connection may point at the connectors of an instance or at those of its reference, so
    // both are searched.
    if (!PrdIsReference(each)) CollectServedFeatures(ReferenceOf(each), owners, iid, *connections);
  }
  // Also removes repeats among entries that the caller's list held before.
  connections->RemoveDuplicates();
  return S_OK;
}

_SEQUENCE_octet PrdGetExternalContextName(const KIVIProduct_var& product, int index) {
  const KIVISpecAttrAccess_var attributes(product);
  // A negative index, an unsuitable product or an absent repository gives an empty link.
  if (!attributes || index < 0) return {};
  const KIVISpecAttrAccess_var repository(
      attributes->GetObject(kPrdKeys.ASMPRODUCT_CtxRepos, index));
  return repository ? repository->GetLink(kPrdKeys.PRDCTXREPO_Ctx) : _SEQUENCE_octet();
}

HRESULT PrdCleanCtxData(const KIVIProduct_var& product, int index) {
  const KIVIProductInSession_var shown(product);
  if (!shown) return E_FAIL;
  // Stays E_FAIL when no context matches, for instance with index 5 on a product that has three
  // contexts.
  HRESULT result = E_FAIL;
  // Contexts count from 1. Counting down keeps the positions still to come valid while contexts
  // are removed: with three contexts and index 0 the order is 3, 2, 1.
  for (int context = product->GetContextCount(); context >= 1; --context) {
    if (index != 0 && index != context) continue;
    const KIVILinkableObject_var shape = shown->GetActiveShapeRep();
    // Ends the whole run. Contexts removed in earlier turns stay removed.
    if (!shape) {
      WarnOfMissingShape();
      return E_FAIL;
    }
    const KIVIPrdCtxShape_var cleaner(shape);
    result = cleaner ? cleaner->CleanContext(context) : E_NOINTERFACE;
    // The context is removed only after the shape has cleaned its data. A failure does not stop
    // the other turns, and the code answered is that of the last context handled.
    if (SUCCEEDED(result)) result = product->RemoveContext(context);
  }
  return result;
}
