/*
 * Finds, creates and reads the bags in which a product keeps its representations. A bag is an
 * element of ASMPRODUCT_BagRepsList and is looked up by a name that BagName derives from the mode
 * and the context. Callers then get a KIVIProductRep from either the bag or the product, depending
 * on whether IsServedByTheProduct holds for the bag. The main bag has its own path through
 * PrdMainBagOf, which also copes with a bag that is not loaded. The functions for representations
 * and shapes build on these handles and return empty results when something is missing.
 */
#include "product/model/PrdBags.h"

#include <cstring>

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

/// Whether the bag stores its representations as features. The product then answers questions about
/// them. The usual type is recognised by its name, so that the bag gets no extension for this.
bool IsServedByTheProduct(const KIVBaseUnknown* bag) {
  constexpr int kServedByTheProduct = 3;
  if (!bag) return false;
  if (std::strcmp(bag->IsA(), "PRDBAGREP") == 0) return true;
  // Other types are asked for their version. A bag that does not answer KIVIProductRep counts as
  // not served by the product.
  const KIVIProductRep_var answering(bag);
  return answering && answering->GetVersion() == kServedByTheProduct;
}

const KIVUnicodeString& BagName(KIVRepMode mode, bool inContext) {
  // The row is the mode and the column is `inContext`. The names are the keys under which bags are
  // found again, so changing one would hide the bags stored under it. The third row has the same
  // name twice, so both contexts share one bag there.
  static const KIVUnicodeString kNames[][2] = {
      {"3DNC", "8QWZ"}, {"2DNC", "2DIC"}, {"Text", "Text"}, {"NC", "IC"}};
  constexpr unsigned kOtherModes = 3;
  // Modes beyond the table use its last row: mode 7 becomes 3 and gives "NC" or "IC". The cast
  // turns a negative value into a large one, which ends up in that row too.
  return kNames[std::min(static_cast<unsigned>(mode), kOtherModes)][inContext];
}

KIVBaseUnknown* FindBag(const KIVBaseUnknown* product, KIVRepMode mode, bool inContext) {
  return KIVSpecStructure::ElementOf(product, kPrdKeys.ASMPRODUCT_BagRepsList,
                                     BagName(mode, inContext));
}

KIVISpecObject_var AddBag(const KIVISpecAttrAccess_var& product, const KIVUnicodeString& name) {
  // The bag is created in the container of the product itself. If the container has no such
  // factory, the answer is empty.
  const KIVIAsmPiecesFactory_var factory(KIVISpecObject_var(product)->GetFeatContainer());
  const KIVISpecObject_var bag = factory ? factory->CreateBagRep(name) : nullptr;
  const KIVISpecAttrKey_var& bags = kPrdKeys.ASMPRODUCT_BagRepsList;
  if (!bag || FAILED(product->AppendSpecObject(bags, bag))) return nullptr;

  // The synchronization is limited to the list of bags, the one attribute that has changed here.
  KIVListValKIVISpecAttrKey_var keys;
  keys.Append(bags);
  (void)product->SynchronizeKeys(&keys);
  // Applies to a product whose reference can't be reached, which then has to note for itself that
  // it owns this bag.
  if (const KIVIProduct_var component{product}; component && !component->GetReferenceProduct()) {
    KIVProductExtCalls_var(component)->RecordOwnBag();
  }
  return bag;
}

}  // namespace

KIVISpecAttrAccess_var GetBagRepFeature(const KIVISpecAttrAccess_var& product,
                                        const KIVRepMode& mode, unsigned char inContext,
                                        unsigned char create, int ownOnly) {
  // The attribute is checked first, so a feature that can't hold bags is turned away before
  // anything is looked up or created.
  if (!product || !product->HasAttribute(kPrdKeys.ASMPRODUCT_BagRepsList)) {
    return nullptr;
  }
  KIVISpecObject_var bag = FindBag(product, mode, inContext);
  if (!bag && create) bag = AddBag(product, BagName(mode, inContext));
  if (bag && ownOnly) {
    // A found bag can belong to the reference, which shows in a father other than the product. A
    // bag without a father is accepted.
    const KIVISpecObject_var owner = bag->GetFather();
    if (owner && owner != product) return nullptr;
  }
  return bag;
}

KIVIProductRep_var GetBagOfReps(const KIVIProduct_var& product, const KIVRepMode& mode,
                                unsigned char inContext, unsigned char create) {
  KIVBaseUnknown_var bag = FindBag(product, mode, inContext);
  // Has to come before the main bag is read below, or a missing main bag would be created too late
  // to be returned. The last argument is 0, so an inherited bag is as good as an own one.
  if (!bag && create) bag = GetBagRepFeature(product, mode, inContext, create, 0);
  // The main bag goes this way even when `bag` is empty, because the product can answer for a bag
  // that is not loaded.
  if (mode == KIVRep3D && inContext) return PrdMainBagOf(product);
  return IsServedByTheProduct(bag) ? KIVIProductRep_var(product) : KIVIProductRep_var(bag);
}

KIVIProductRep_var PrdMainBagOf(const KIVIProduct_var& product) {
  return product ? PrdMainBagOf(product, PrdMainBagToRead(product)) : nullptr;
}

KIVIProductRep_var PrdMainBagOf(const KIVIProduct_var& product, const KIVBaseUnknown* stored) {
  // The cache draws parts whose documents are closed. Their main bags are not loaded either, so the
  // product answers for them.
  const bool isProduct = stored ? IsServedByTheProduct(stored)
                                : IsNotLoadedBecauseOfNewVisuMode(KIVISpecObject_var(product));
  // When the bag answers for itself, its feature is looked up anew, because `stored` is meant for
  // reading alone. Without a bag, and with the product loaded, this gives an empty handle.
  return isProduct ? KIVIProductRep_var(product) : KIVIProductRep_var(PrdMainBagFeatureOf(product));
}

KIVBaseUnknown* PrdMainBagFeatureOf(const KIVBaseUnknown* product) {
  return FindBag(product, KIVRep3D, /*inContext=*/true);
}

const KIVBaseUnknown* PrdMainBagToRead(const KIVBaseUnknown* product) {
  // The result is const because it can be the bag of another product, where a change would show up
  // as well.
  return KIVSpecStructure::ElementToRead(product, kPrdKeys.ASMPRODUCT_BagRepsList,
                                         BagName(KIVRep3D, /*inContext=*/true));
}

const KIVBaseUnknown* PrdOwnMainBagOf(const KIVBaseUnknown* product) {
  return KIVSpecStructure::PresentElementOf(product, kPrdKeys.ASMPRODUCT_BagRepsList,
                                            BagName(KIVRep3D, /*inContext=*/true));
}

KIVIPrdRepresentation_var PrdActiveRepOf(const KIVIProduct_var& product) {
  KIVIPrdRepresentation_var active;
  // A failure is ignored, since `active` then stays empty and callers test for that.
  if (const KIVIProductRep_var bag = PrdMainBagOf(product)) (void)bag->GetActiveRep(active);
  return active;
}

KIVIPrdRepresentation_var PrdDefaultRepOf(const KIVIProduct_var& product) {
  KIVIPrdRepresentation_var found;
  if (const KIVIProductRep_var bag = PrdMainBagOf(product)) (void)bag->GetDefaultRep(found);
  return found;
}

KIVListValKIVBaseUnknown_var PrdShapesOf(const KIVIPrdRepresentation_var& representation,
                                         const IID& answered) {
  // Stays null for an empty representation, and TakeList makes an empty list of it.
  KIVListValKIVBaseUnknown_var* shapes = nullptr;
  if (representation) (void)representation->ListShapes(shapes, answered);
  return TakeList(shapes);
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
    // Goes through the former names from the last to the first, so 3 names are tried as 3, 2, 1.
    // The size counts as 0 for an object without attributes, which skips it.
    for (int i = representation ? representation->GetListSize(names) : 0; i >= 1; --i) {
      // The first match in the order of the bag wins, even if a later representation once had the
      // same name.
      if (representation->GetString(names, i) == name) return representation;
    }
  }
  return nullptr;
}
