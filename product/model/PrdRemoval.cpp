#include "product/model/PrdRemoval.h"

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/system/KIVIProperty.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/PrdBelongings.h"
#include "product/model/PrdContainerReferences.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdReferencesBelow.h"
#include "product/model/PrdRoots.h"

namespace {

/// The local references of all components of the reference, also of inactive ones.
KIVListValKIVIProduct_var LocalReferencesBelow(const KIVIProduct_var& product) {
  KIVListValKIVIProduct_var references;
  for (const KIVIProduct_var child : PrdAllComponentsOf(product)) {
    const KIVIProduct_var reference = child->GetReferenceProduct();
    if (reference && !PrdHasProperty(reference, "IsRoot")) references.Append(reference);
  }
  references.RemoveDuplicates();
  return references;
}

/// Whether the reference has an instance. One in the clipboard does not count.
bool IsPlaced(const KIVISpecObject_var& reference) {
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(reference));
  for (KIVBaseUnknown_var instance; SUCCEEDED(instances->Next(instance));) {
    if (!KIVSpecIsClipSource(KIVISpecObject_var(instance)->GetFeatContainer())) return true;
  }
  return false;
}

/// A property that marks a reference whose last component was removed while the clipboard still had
/// an instance. A new reference that an importer has not placed yet lacks it.
constexpr const char* kWasPlaced = "WasPlaced";

/// Removes the reference, and each local reference below it that has no other component.
void Remove(const KIVIProduct_var& reference) {
  const KIVListValKIVIProduct_var below = LocalReferencesBelow(reference);
  PrdRemoveWithBelongings(reference);
  for (const KIVIProduct_var& next : below) {
    KIVPrdRealPrivateServices::DeleteLocalRef(next, /*force=*/0);
  }
}

}  // namespace

void KIVPrdRealPrivateServices::DeleteLocalRef(const KIVIProduct_var& reference,
                                               unsigned char force) {
  if (!reference || reference->IsNull()) return;
  const bool isLocal = !PrdHasProperty(reference, "IsRoot");
  const bool goes =
      isLocal && (force || KIVISpecObject_var(reference)->GetNumberOfInstances() == 0);
  if (!goes && isLocal && !IsPlaced(reference)) {
    KIVIProperty_var(reference)->define_property(kWasPlaced, 1);
  }
  if (!goes && !force) return;  // it stays, and its components use the references below

  const KIVListValKIVIProduct_var below = LocalReferencesBelow(reference);
  if (goes) PrdRemoveWithBelongings(reference);
  for (const KIVIProduct_var& next : below) DeleteLocalRef(next, force);
}

void PrdRemoveUnplacedUsers(const KIVIContainer_var& container, const KIVIProduct_var& used) {
  for (const KIVIProduct_var& reference : PrdListContainerReferences(container)) {
    if (!reference->IsNull() && !PrdHasProperty(reference, "IsRoot") && !IsPlaced(reference) &&
        PrdReferencesBelow(reference).contains(used)) {
      Remove(reference);
    }
  }
}

void PrdRemoveLeftBehind(const KIVListValKIVIProduct_var& references) {
  for (const KIVIProduct_var& reference : references) {
    // The clipboard may still have an instance, which the user can paste.
    const bool isUsed =
        reference->IsNull() || KIVISpecObject_var(reference)->GetNumberOfInstances() > 0;
    if (!isUsed && PrdHasProperty(reference, kWasPlaced)) Remove(reference);
  }
}
