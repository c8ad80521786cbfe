/*
 * Finds, and on request creates, the bag features that a product keeps in one list attribute, told
 * apart by a name that depends on representation mode and context. GetBagRepFeature works on the
 * features themselves. GetBagOfReps builds on it and decides whether the caller gets the bag or
 * the product in its place, and PrdMainBagOf asks it for the 3D in-context bag without creating
 * one.
 */
#include "product/services/PrdBags.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/representation/KIVIProductRep.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"

namespace {

/// A bag of this version keeps its representations as features, and its product answers for it.
constexpr int kServedByTheProduct = 3;

// Modes from 3 upwards share the last row, so mode 5 in context gives "IC". The table is static
// because callers receive a reference into it.
const KIVUnicodeString& BagName(KIVRepMode mode, bool inContext) {
  static const KIVUnicodeString kNames[][2] = {
      {"3DNC", "8QWZ"}, {"2DNC", "2DIC"}, {"Text", "Text"}, {"NC", "IC"}};
  constexpr unsigned kOtherModes = 3;
  return kNames[std::min(static_cast<unsigned>(mode), kOtherModes)][inContext];
}

KIVISpecObject_var FindBag(const KIVISpecAttrAccess_var& product, const KIVUnicodeString& name) {
  // Positions count from 1. The search relies on an empty object past the end of the list, which
  // also becomes the result when no name matches.
  for (int position = 1;; ++position) {
    KIVISpecObject_var bag = product->GetSpecObject(kPrdKeys.ASMPRODUCT_BagRepsList, position);
    if (!bag || bag->GetName() == name) return bag;
  }
}

KIVISpecObject_var AddBag(const KIVISpecAttrAccess_var& product, const KIVUnicodeString& name) {
  const KIVIAsmPiecesFactory_var factory(KIVISpecObject_var(product)->GetFeatContainer());
  const KIVISpecObject_var bag = factory ? factory->CreateBagRep(name) : nullptr;
  const KIVISpecAttrKey_var& bags = kPrdKeys.ASMPRODUCT_BagRepsList;
  if (!bag || FAILED(product->AppendSpecObject(bags, bag))) return nullptr;

  KIVListValKIVISpecAttrKey_var keys;
  // The bag is already in the list here, so the outcome of the synchronization does not change
  // what is returned.
  keys.Append(bags);
  (void)product->SynchronizeKeys(&keys);
  return bag;
}

}  // namespace

KIVISpecAttrAccess_var GetBagRepFeature(const KIVISpecAttrAccess_var& product,
                                        const KIVRepMode& mode, unsigned char inContext,
                                        unsigned char create, int ownOnly) {
  if (!product || !product->HasAttribute(kPrdKeys.ASMPRODUCT_BagRepsList)) {
    return nullptr;
  }
  const KIVUnicodeString& name = BagName(mode, inContext);
  KIVISpecObject_var bag = FindBag(product, name);
  if (!bag && create) bag = AddBag(product, name);
  // With ownOnly, a bag whose father is another object is withheld, while one without a father
  // still passes.
  if (bag && ownOnly) {
    const KIVISpecObject_var owner = bag->GetFather();
    if (owner && owner != product) return nullptr;
  }
  return bag;
}

KIVIProductRep_var GetBagOfReps(const KIVIProduct_var& product, const KIVRepMode& mode,
                                unsigned char inContext, unsigned char create) {
  const KIVIProductRep_var bag = GetBagRepFeature(product, mode, inContext, create, 0);
  if (bag && bag->GetVersion() == kServedByTheProduct) return product;
  // The main bag of a part that the cache stands in for is away with it.
  const bool isAway = !bag && mode == KIVRep3D && inContext &&
                      IsNotLoadedBecauseOfNewVisuMode(KIVISpecObject_var(product));
  return isAway ? KIVIProductRep_var(product) : bag;
}

KIVIProductRep_var PrdMainBagOf(const KIVIProduct_var& product) {
  return product ? GetBagOfReps(product, KIVRep3D, /*inContext=*/1, /*create=*/0) : nullptr;
}
