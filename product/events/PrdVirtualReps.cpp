#include "product/events/PrdVirtualReps.h"

#include <unordered_map>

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

namespace {

struct VirtualReps {
  std::unordered_map<KIVBaseUnknown_var, KIVIPrdRepresentation_var> byProduct;
  std::vector<KIVPrdVirtualRepAssociation_var> listed;  ///< By the last GetVirtualRepHTab.
};

auto& Table() { return KIVSessionState<VirtualReps>().byProduct; }

void ShowOwnRep(const KIVIProduct_var& product) {
  if (!PrdActiveRepOf(product)) return;
  (void)KIVProductExtCalls_var(product)->ActivateChosenRep();
  if (const KIVIModelEvents_var events = product) {
    events->Dispatch(KIVModify(product->GetImpl(), IID_KIVBaseUnknown, 1));
  }
}

}  // namespace

KIVIPrdRepresentation_var PrdGetVirtualRep(const KIVIProduct_var& product) {
  const auto found = Table().find(product);
  return found == Table().end() ? nullptr : found->second;
}

void PrdSetVirtualRep(const KIVIProduct_var& product,
                      const KIVIPrdRepresentation_var& representation) {
  Table().emplace(product, representation);
}

KIVIPrdRepresentation_var PrdPresentRepOf(const KIVIProduct_var& product,
                                          const KIVIPrdRepresentation_var& noted,
                                          const KIVUnicodeString& name) {
  if (!noted || !(noted->IsNull() || KIVVirtualRep_var(noted))) return noted;
  KIVIPrdRepresentation_var present;
  const KIVIProductRep_var bag = PrdMainBagOf(product);
  if (bag && !bag->GetRep(name, present, /*fallback=*/0)) present = PrdRepFormerlyNamed(name, bag);
  if (!present) present = PrdDefaultRepOf(product);
  return present ? present : noted;
}

KIVUnicodeString PrdPresentRepName(const KIVIProductRep_var& bag, const KIVUnicodeString& noted) {
  KIVIPrdRepresentation_var present;
  if (!bag || noted.IsEmpty() || bag->GetRep(noted, present, /*fallback=*/0) != 0) return noted;
  present = PrdRepFormerlyNamed(noted, bag);
  return present ? present->GetName() : noted;
}

KIVUnicodeString PrdChosenRepName(const KIVIProductRep_var& bag,
                                  const KIVISpecAttrAccess_var& storedBag) {
  return PrdPresentRepName(bag,
                           KIVPrdRealPrivateServices::GetShapeNamePersistActivation(storedBag));
}

bool PrdForgetVirtualRep(const KIVBaseUnknown* product) {
  return product && !Table().extract(product).empty();
}

KIVHashTabKIVPrdVirtualRepAssociation KIVPrdRealPrivateServices::GetVirtualRepHTab() {
  KIVHashTabKIVPrdVirtualRepAssociation copy(KIVPrdHashPrdVirtualRep, KIVPrdComparePrdVirtualRep);
  auto& listed = KIVSessionState<VirtualReps>().listed;
  listed.clear();
  for (const auto& [product, representation] : Table()) {
    listed.push_back(KIVNew<KIVPrdVirtualRepAssociation>(product, representation));
    copy.Insert(listed.back());
  }
  return copy;
}

HRESULT KIVPrdRealPrivateServices::CleanPrdVirtualRepAssociation(const KIVIProduct_var& product,
                                                                 unsigned char restore) {
  if (!Table().contains(product)) return E_FAIL;
  if (restore) ShowOwnRep(product);
  PrdForgetVirtualRep(product);
  return S_OK;
}
