/*
 * Answers which virtual representation a product holds, and turns a representation or name stored
 * earlier into the one that stands for it now. The name functions build on each other: the chosen
 * name is read from the stored bag and then resolved through the names that representations had
 * before. The table function walks the products below the root of each open document and keeps its
 * records in session state, so a call replaces the records of the call before. Cleaning an
 * association can first show the product's own shape again and then forgets the virtual one.
 */
#include "product/events/PrdVirtualReps.h"

#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/representation/KIVVirtualRep.h"
#include "platform/system/KIVSessionState.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdVirtualRepAssociation.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdHash.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

namespace {

struct ListedVirtualReps {
  std::vector<KIVPrdVirtualRepAssociation_var> records;  ///< Of the last GetVirtualRepHTab.
};

void ShowOwnRep(const KIVIProduct_var& product) {
  // A product without an active representation gets neither the activation nor the modify event.
  if (!PrdActiveRepOf(product)) return;
  (void)KIVProductExtCalls_var(product)->ActivateChosenRep();
  if (const KIVIModelEvents_var events = product) {
    events->Dispatch(KIVModify(product->GetImpl(), IID_KIVBaseUnknown, 1));
  }
}

}  // namespace

KIVBaseUnknown_var PrdGetVirtualRep(const KIVBaseUnknown_var& product) {
  const auto state = KIVProductExtCalls_var::Existing(product);
  return state ? state->GetVirtualRep() : nullptr;
}

KIVIPrdRepresentation_var PrdPresentRepOf(const KIVIProduct_var& product,
                                          const KIVIPrdRepresentation_var& noted,
                                          const KIVUnicodeString& name) {
  // An empty handle comes back at once, as does a representation that is neither deleted nor
  // virtual; the search below serves the other two cases.
  if (!noted || !(noted->IsNull() || KIVVirtualRep_var(noted))) return noted;
  KIVIPrdRepresentation_var present;
  const KIVIProductRep_var bag = PrdMainBagOf(product);
  // Present names are tried before former ones, so a representation that bears the name now wins
  // over one that had it earlier.
  if (bag && !bag->GetRep(name, present, /*fallback=*/0)) present = PrdRepFormerlyNamed(name, bag);
  if (!present) present = PrdDefaultRepOf(product);
  // When even the default is missing, the caller gets `noted` back and must still expect it to be
  // virtual or deleted.
  return present ? present : noted;
}

KIVUnicodeString PrdPresentRepName(const KIVIProductRep_var& bag, const KIVUnicodeString& noted) {
  KIVIPrdRepresentation_var present;
  if (!bag || noted.IsEmpty() || bag->GetRep(noted, present, /*fallback=*/0) != 0) return noted;
  // If "Cover" was renamed to "Lid", the bag finds no "Cover" any more, and this lookup leads to
  // "Lid".
  present = PrdRepFormerlyNamed(noted, bag);
  return present ? present->GetName() : noted;
}

KIVUnicodeString PrdChosenRepName(const KIVIProductRep_var& bag,
                                  const KIVISpecAttrAccess_var& storedBag) {
  return PrdPresentRepName(bag,
                           KIVPrdRealPrivateServices::GetShapeNamePersistActivation(storedBag));
}

KIVHashTabKIVPrdVirtualRepAssociation KIVPrdRealPrivateServices::GetVirtualRepHTab() {
  KIVHashTabKIVPrdVirtualRepAssociation copy(KIVPrdHashPrdVirtualRep, KIVPrdComparePrdVirtualRep);
  auto& listed = KIVSessionState<ListedVirtualReps>().records;
  // Cleared before the walk, so the list does not mix records of two calls.
  listed.clear();
  for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
    const KIVIProduct_var root = PrdGiveDocRootProduct(document);
    if (!root) continue;
    for (const KIVBaseUnknown_var& product : PrdListPresentBelow(root, /*includeInactive=*/true)) {
      const KIVBaseUnknown_var representation = PrdGetVirtualRep(product);
      if (!representation) continue;
      listed.push_back(KIVNew<KIVPrdVirtualRepAssociation>(product, representation));
      copy.Insert(listed.back());
    }
  }
  return copy;
}

HRESULT KIVPrdRealPrivateServices::CleanPrdVirtualRepAssociation(const KIVIProduct_var& product,
                                                                 unsigned char restore) {
  if (!PrdGetVirtualRep(product)) return E_FAIL;
  // Comes before the virtual representation is forgotten; with `restore` 0 that one is dropped
  // without activating a shape or sending an event here.
  if (restore) ShowOwnRep(product);
  (void)KIVProductExtCalls_var(product)->ForgetVirtualRep();
  return S_OK;
}
