#include "product/model/PrdRemoval.h"

#include "platform/document/clipboard/KIVSpecClipboard.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/system/LifeCycleObject.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/PrdContainerReferences.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdReferencesBelow.h"
#include "product/model/PrdRoots.h"

namespace {

/// Those of inactive components too.
KIVListValKIVIProduct_var LocalReferencesBelow(const KIVIProduct_var& product) {
  KIVListValKIVIProduct_var references;
  for (const KIVIProduct_var child : PrdAllComponentsOf(product)) {
    const KIVIProduct_var reference = child->GetReferenceProduct();
    if (reference && !PrdHasProperty(reference, "IsRoot")) references.Append(reference);
  }
  references.RemoveDuplicates();
  return references;
}

/// An instance in the clipboard does not count.
bool IsPlaced(const KIVISpecObject_var& reference) {
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(reference));
  for (KIVBaseUnknown_var instance; SUCCEEDED(instances->Next(instance));) {
    if (!KIVSpecIsClipSource(KIVISpecObject_var(instance)->GetFeatContainer())) return true;
  }
  return false;
}

/// With what belongs to it although nobody owns it, such as its shapes, unless something else uses
/// that.
void RemoveWhole(const KIVIProduct_var& reference) {
  const KIVListValKIVBaseUnknown_var beside = PrdListAllBeside(reference);
  LifeCycleObject_var(reference)->remove(0);
  for (const KIVISpecAttrAccess_var feature : beside) {
    if (!feature->IsNull() && TakeList(feature->ListPointingObjects("KIVISpecObject")).IsEmpty()) {
      LifeCycleObject_var(feature)->remove(0);
    }
  }
}

/// And those below it that nobody else uses.
void Remove(const KIVIProduct_var& reference) {
  const KIVListValKIVIProduct_var below = LocalReferencesBelow(reference);
  RemoveWhole(reference);
  for (const KIVIProduct_var& next : below) {
    KIVPrdRealPrivateServices::DeleteLocalRef(next, /*force=*/0);
  }
}

}  // namespace

void KIVPrdRealPrivateServices::DeleteLocalRef(const KIVIProduct_var& reference,
                                               unsigned char force) {
  if (!reference || reference->IsNull()) return;
  const bool goes = !PrdHasProperty(reference, "IsRoot") &&
                    (force || KIVISpecObject_var(reference)->GetNumberOfInstances() == 0);
  if (!goes && !force) return;  // its components keep all below it in use

  const KIVListValKIVIProduct_var below = LocalReferencesBelow(reference);
  if (goes) RemoveWhole(reference);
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
