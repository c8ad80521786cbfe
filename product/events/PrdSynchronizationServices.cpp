/*
 * Brings instances in line with their references after a load, mostly by handing the work to the
 * functions of PrdSynchronize.h. The recursive entry descends through references and synchronizes
 * on the way back, so that what lies deep is up to date before the assemblies that use it. The
 * caller's list of handled references, mirrored in a set for fast lookup, keeps shared assemblies
 * from being expanded twice. Two other functions pass chosen attributes straight on to the
 * instances of a feature.
 */
#include "product/events/PrdSynchronizationServices.h"

#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "product/events/PrdSynchronize.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdDocumentProviders.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

namespace {

void SynchronizeWithAllBelow(const KIVIProduct_var& product) {
  KIVISpecObject_var work;
  PrdSynchroProductAndInstances(product, work, /*allChildren=*/1, /*force=*/0);
}

// If A contains B twice and B contains the part P, the order is P, B, A, and the second B is
// skipped. `handled` then holds A and B; P has no children and is not recorded.
void SynchronizeBottomUp(const KIVIProduct_var& product, KIVListValKIVBaseUnknown_var& handled,
                         std::unordered_set<KIVBaseUnknown_var>& isHandled) {
  const KIVIProduct_var reference = product->GetReferenceProduct();
  if (!reference || isHandled.contains(reference)) return;

  const std::vector<KIVIProduct_var> children = PrdListChildren(reference);
  if (!children.empty()) {
    // Recorded before the descent, so that a structure that contains itself comes to an end. The
    // list and the set must grow together.
    handled.Append(reference);
    isHandled.insert(reference);
  }
  for (const KIVIProduct_var& child : children) SynchronizeBottomUp(child, handled, isHandled);
  SynchronizeWithAllBelow(reference);
}

}  // namespace

void KIVPrdPrivateServices::KIVPrdSynchroAllInstances(KIVISpecAttrAccess* feature,
                                                      KIVListValKIVBaseUnknown_var* keys,
                                                      int flag) {
  const KIVISpecObject_var reference(feature);
  if (!reference || !keys) return;
  KIVListValKIVISpecAttrKey_var typedKeys;
  for (const KIVBaseUnknown_var& key : *keys) typedKeys.Append(key);
  (void)KIVSpecSynchronizeAllInstances(reference, typedKeys, flag);
}

void KIVPrdPrivateServices::SynchronizeAllInstancesInContainer(
    const KIVISpecObject_var& feature, KIVListValKIVISpecAttribute_var* attributes) {
  const KIVIContainer_var container = feature ? feature->GetFeatContainer() : nullptr;
  if (!container) return;
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(feature));
  for (KIVBaseUnknown_var next; SUCCEEDED(instances->Next(next));) {
    const KIVISpecObject_var instance(next);
    // An instance in another container is passed over together with the instances made from it.
    if (instance->GetFeatContainer() != container) continue;
    (void)instance->Synchronize(attributes);
    // Comes after the instance's own synchronization, so that instances made from it take the new
    // values.
    SynchronizeAllInstancesInContainer(instance, attributes);
  }
}

void KIVPrdPrivateServices::Compute(const KIVIContainer_var& container) {
  if (!container) return;
  const KIVListValKIVBaseUnknown_var products = container->ListMembersHere("KIVIProduct");
  if (products.Size() > 0) PrdSynchroProductList(products, 1);
  // The providers are added even when the container has no products.
  if (const KIVIProviders_var providers = PrdDocumentOf(container))
    PrdAddNavigateProviders(providers);
}

void SynchroAfterLoad(KIVSysSimpleHashTable& products) {
  for (int index = 0; index < products.Size(); ++index) {
    const KIVIProduct_var product(static_cast<KIVBaseUnknown*>(products.Get(index)));
    // Entries that are not products give an empty handle and are skipped.
    if (product) SynchronizeWithAllBelow(product);
  }
}

void RecursiveSynchroAfterLoad(const KIVIProduct_var& product,
                               KIVListValKIVBaseUnknown_var& handled) {
  if (!product) return;
  // Starts from the caller's list, so that references done in earlier calls are not expanded
  // again.
  std::unordered_set<KIVBaseUnknown_var> isHandled(handled.begin(), handled.end());
  SynchronizeBottomUp(product, handled, isHandled);
}
