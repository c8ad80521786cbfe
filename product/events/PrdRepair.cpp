// Repairs instances that a normal synchronization leaves wrong. When the platform refuses a repair,
// the instance stays as it was.

#include <memory>
#include <unordered_set>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/system/KIVEnvironment.h"
#include "product/events/PrdSynchronize.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

KIVListValKIVBaseUnknown_var ElementsOf(const KIVISpecAttrAccess_var& feature,
                                        KIVISpecAttrKey* key) {
  return TakeList(feature->ListValues(key));
}

/// The feature from which the product was made. Empty for an empty handle, a start-up and a
/// reference.
KIVISpecObject_var FeatureReferenceOf(const KIVISpecObject_var& product) {
  return product ? product->GetReference() : nullptr;
}

/// Runs `change` on the bags of the product, then restores the position that the product had
/// itself. The user has not moved it: no right to move is needed, and there is no undo record.
template <class Change>
void KeepingOwnPosition(const KIVIProduct_var& product, Change change) {
  KIVISpecAttrAccess_var bag;
  KIVISpecAttrKey_var key;
  (void)KIVPrdModelServices::GetPositionAccess(product, bag, key);
  // When the position is not the product's own, `change` runs alone. Writing the position back
  // would turn an inherited value into one of the product's own.
  if (!bag || KIVSpecIsLocalValue(KIVISpecObject_var(bag), key) != S_OK) return change();

  // Has to be read before `change`, which may remove the bag that holds it.
  const std::unique_ptr<KIVRawColldouble> position(bag->GetDoubleList(key));
  change();
  // After `change` the product may have no bag of its own, so one is asked for with `create`. The
  // bag and key are then fetched anew, because the old handle may still mean the former bag.
  GetBagRepFeature(product, KIVRep3D, /*inContext=*/1, /*create=*/1, /*ownOnly=*/0);
  (void)KIVPrdModelServices::GetPositionAccess(product, bag, key);
  (void)bag->SetDoubleList(key, position.get());
}

// Ignores the order but counts duplicates. With originals A and B, components made from A and A
// fail at the second A. A single component made from A passes the loop but fails at the end,
// because B is left over.
bool ComponentsMatch(const KIVISpecObject_var& instance, const KIVISpecObject_var& reference) {
  const auto originals = ElementsOf(reference, kPrdKeys.ASMPRODUCT_Component);
  std::unordered_multiset<KIVBaseUnknown_var> unmatched(originals.begin(), originals.end());
  for (const KIVBaseUnknown_var& component : ElementsOf(instance, kPrdKeys.ASMPRODUCT_Component)) {
    const auto match = unmatched.find(FeatureReferenceOf(component));
    if (match == unmatched.end()) return false;
    // Erasing by iterator takes out one entry. Erasing by value would drop all equal ones, and a
    // second equal component would then find no partner.
    unmatched.erase(match);
  }
  return unmatched.empty();
}

// A connector without an original does not belong. One made from a start-up does, whatever its
// father; any other original must lie directly below the product's reference.
bool BelongsThere(const KIVISpecObject_var& connector, const KIVISpecObject_var& productReference) {
  const KIVISpecObject_var original = connector->GetReference();
  return original &&
         (SUCCEEDED(KIVSpecIsAStartUp(original)) || original->GetFather() == productReference);
}

}  // namespace

void PrdSynchroOrphanInstance(const KIVIProduct_var& product, unsigned char repairPosition) {
  if (KIVPrdIsABrokenProduct(product)) return;
  const KIVISpecObject_var feature(product);
  const KIVISpecObject_var reference = feature->GetReference();
  if (!reference) return;
  // Compares the reference's time stamp with the one that the instance kept from its last
  // synchronization. An instance last synchronized at 5 is updated when the reference stands at 7,
  // and left alone when it still stands at 5.
  if (!KIVSpecIsLater(reference->GetTimeStamp(), KIVSpecGetSyncTimeStamp(feature))) return;

  const auto synchronize = [&] {
    (void)KIVSpecSynchronizeAttribute(feature, kPrdKeys.ASMPRODUCT_BagRepsList);
  };
  repairPosition ? KeepingOwnPosition(product, synchronize) : synchronize();
}

bool PrdRepairsOnOpen() {
  return KIVPrdDevelFlags::ForceSynchroOnOpen() && KIVIsEnvSetOnce("SYNCHRO_REPAIR_ON_OPEN");
}

void PrdRepairComponents(const KIVIProduct_var& product) {
  const KIVISpecObject_var feature(product);
  const KIVISpecObject_var reference = FeatureReferenceOf(feature);
  // The comparison comes last because it reads the lists of both features and needs a reference
  // that is not empty.
  if (!reference || SUCCEEDED(product->IsReference()) || ComponentsMatch(feature, reference))
    return;
  (void)KIVSpecReset(feature, kPrdKeys.ASMPRODUCT_Component);
}

void PrdRepairBagOfReps(const KIVIProduct_var& product) {
  KIVISpecAttrKey* const bags = kPrdKeys.ASMPRODUCT_BagRepsList;
  const KIVISpecAttrAccess_var attributes(product);
  const KIVISpecAttrAccess_var reference = FeatureReferenceOf(product);
  // An empty product gives an empty reference, so `reference` must be tested before `attributes`
  // is used. With no bag, or with several, nothing is done.
  if (!reference || attributes->GetListSize(bags) != 1) return;

  const KIVISpecObject_var bag = attributes->GetSpecObject(bags, 1);
  const KIVISpecObject_var original = reference->GetSpecObject(bags, 1);
  // A bag whose father is another feature is not stored in this product, so there is nothing of
  // its own to reset. Without an original there is nothing to make a new bag from.
  if (!bag || bag->GetFather() != product || !original || bag->GetReference() == original) return;
  KeepingOwnPosition(product, [&] { (void)KIVSpecReset(KIVISpecObject_var(product), bags); });
}

HRESULT PrdRepairConnectors(const KIVIProduct_var& product) {
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_Connectors;
  const KIVISpecObject_var feature(product);
  const KIVISpecObject_var reference = FeatureReferenceOf(feature);
  if (!reference || reference == feature->GetStartUp()) return E_FAIL;

  const KIVISpecAttrAccess_var attributes(product);
  const KIVListValKIVBaseUnknown_var connectors = ElementsOf(attributes, key);
  // The positions in `connectors` are used below to remove elements from the stored list. If the
  // sizes differ, say 3 against 4, position 3 could mean different connectors in the two lists.
  if (connectors.IsEmpty() || connectors.Size() != attributes->GetListSize(key)) return E_FAIL;

  // Goes backwards because a removal shifts the later elements. When 2 of 3 is removed, the former
  // third moves to 2, but it has already been checked.
  for (int i = connectors.Size(); i >= 1; --i) {
    if (BelongsThere(connectors[i], reference)) continue;
    // Stops at the first refusal. Connectors that were removed before it stay removed.
    if (const HRESULT result = attributes->RemoveElement(key, i); FAILED(result)) return result;
  }
  return S_OK;
}
