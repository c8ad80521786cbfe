#include "product/model/PrdBags.h"

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"

namespace {

/// A bag of this version keeps its representations as features, and its product answers for it.
constexpr int kServedByTheProduct = 3;

const KIVUnicodeString& BagName(KIVRepMode mode, bool inContext) {
  static const KIVUnicodeString kNames[][2] = {
      {"3DNC", "8QWZ"}, {"2DNC", "2DIC"}, {"Text", "Text"}, {"NC", "IC"}};
  constexpr unsigned kOtherModes = 3;
  return kNames[std::min(static_cast<unsigned>(mode), kOtherModes)][inContext];
}

KIVBaseUnknown* FindBag(const KIVBaseUnknown* product, KIVRepMode mode, bool inContext) {
  return KIVSpecStructure::ElementOf(product, kPrdKeys.ASMPRODUCT_BagRepsList,
                                     BagName(mode, inContext));
}

KIVISpecObject_var AddBag(const KIVISpecAttrAccess_var& product, const KIVUnicodeString& name) {
  const KIVIAsmPiecesFactory_var factory(KIVISpecObject_var(product)->GetFeatContainer());
  const KIVISpecObject_var bag = factory ? factory->CreateBagRep(name) : nullptr;
  const KIVISpecAttrKey_var& bags = kPrdKeys.ASMPRODUCT_BagRepsList;
  if (!bag || FAILED(product->AppendSpecObject(bags, bag))) return nullptr;

  KIVListValKIVISpecAttrKey_var keys;
  keys.Append(bags);
  (void)product->SynchronizeKeys(&keys);
  if (const KIVIProduct_var component{product}; component && !component->GetReferenceProduct()) {
    KIVProductExtCalls_var(component)->RecordOwnBag();
  }
  return bag;
}

}  // namespace

KIVISpecAttrAccess_var GetBagRepFeature(const KIVISpecAttrAccess_var& product,
                                        const KIVRepMode& mode, unsigned char inContext,
                                        unsigned char create, int ownOnly) {
  if (!product || !product->HasAttribute(kPrdKeys.ASMPRODUCT_BagRepsList)) {
    return nullptr;
  }
  KIVISpecObject_var bag = FindBag(product, mode, inContext);
  if (!bag && create) bag = AddBag(product, BagName(mode, inContext));
  if (bag && ownOnly) {
    const KIVISpecObject_var owner = bag->GetFather();
    if (owner && owner != product) return nullptr;
  }
  return bag;
}

KIVIProductRep_var GetBagOfReps(const KIVIProduct_var& product, const KIVRepMode& mode,
                                unsigned char inContext, unsigned char create) {
  KIVIProductRep_var bag = FindBag(product, mode, inContext);
  if (!bag && create) bag = GetBagRepFeature(product, mode, inContext, create, 0);
  if (bag && bag->GetVersion() == kServedByTheProduct) return product;
  // The main bag of a part that the cache stands in for is away with it.
  const bool isAway = !bag && mode == KIVRep3D && inContext &&
                      IsNotLoadedBecauseOfNewVisuMode(KIVISpecObject_var(product));
  return isAway ? KIVIProductRep_var(product) : bag;
}

KIVIProductRep_var PrdMainBagOf(const KIVIProduct_var& product) {
  return product ? GetBagOfReps(product, KIVRep3D, /*inContext=*/1, /*create=*/0) : nullptr;
}

KIVISpecAttrAccess_var PrdMainBagFeatureOf(const KIVBaseUnknown* product) {
  return FindBag(product, KIVRep3D, /*inContext=*/true);
}

KIVIPrdRepresentation_var PrdActiveRepOf(const KIVIProduct_var& product) {
  KIVIPrdRepresentation_var active;
  if (const KIVIProductRep_var bag = PrdMainBagOf(product)) (void)bag->GetActiveRep(active);
  return active;
}

KIVIPrdRepresentation_var PrdDefaultRepOf(const KIVIProduct_var& product) {
  KIVIPrdRepresentation_var found;
  if (const KIVIProductRep_var bag = PrdMainBagOf(product)) (void)bag->GetDefaultRep(found);
  return found;
}

KIVListValKIVBaseUnknown_var PrdRepsIn(const KIVIProductRep_var& bag) {
  KIVListValKIVBaseUnknown_var* representations = nullptr;
  if (bag) (void)bag->GetListOfRep(representations);
  return TakeList(representations);
}

KIVIPrdRepresentation_var PrdRepFormerlyNamed(const KIVUnicodeString& name,
                                              const KIVIProductRep_var& bag) {
  KIVISpecAttrKey* const names = kPrdKeys.PRDREP_FormerNames;
  for (const KIVISpecAttrAccess_var representation : PrdRepsIn(bag)) {
    for (int i = representation ? representation->GetListSize(names) : 0; i >= 1; --i) {
      if (representation->GetString(names, i) == name) return representation;
    }
  }
  return nullptr;
}
