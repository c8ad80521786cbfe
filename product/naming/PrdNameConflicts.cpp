// Removes the part numbers of a removed component from the name server, and switches the check of
// part numbers at insertion.

#include "platform/document/KIVIAlias.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/system/KIVScopeEnd.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVICollectionAlias.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/KIVHybridNameServer.h"
#include "product/naming/KIVPrdConflictNameCheckServerice.h"
#include "product/naming/PrdNameServers.h"

namespace {

// A root product has a part number server of its own, which is tied to the including one as its
// superset. That tie is cut first, then the reference's alias leaves the collection. For any other
// product, only the alias is removed.
void FreePartNumber(const KIVICollectionAlias_var& partNumbers, const KIVIProduct_var& reference) {
  if (KIVPrdIsItARootProduct(reference)) {
    const KIV_var<KIVHybridNameServer> included = PrdPartNumberServerOf(reference);
    const KIVINameServer_var including = PrdNameServerOf(partNumbers);
    if (included && including) (void)included->RemoveSuperSet(including);
  }
  (void)partNumbers->RemoveObject(KIVIAlias_var(reference));
}

}  // namespace

// Works on references, since part numbers belong to them and not to instances. Nothing here checks
// whether `component` itself has further instances; the caller decides that. An empty handle ends
// the call without any change.
void KIVPrdPrivateServices::RemoveObjectInNameServer(const KIVIProduct_var& father,
                                                     const KIVIProduct_var& component,
                                                     unsigned char recursive) {
  if (!father || !component) return;
  const KIVIProduct_var fatherReference = father->GetReferenceProduct();
  const KIVIProduct_var reference = component->GetReferenceProduct();
  if (!fatherReference || !reference) return;
  if (const auto partNumbers = PrdPartNumbersOf(fatherReference)) {
    FreePartNumber(partNumbers, reference);
  }
  if (!recursive) return;

  for (const KIVIProduct_var& child : PrdListChildren(reference)) {
    const KIVISpecObject_var childReference = child->GetReferenceProduct();
    // A reference with two or more instances is still used elsewhere, so it keeps its part number
    // and the walk doesn't descend into it. `fatherReference` is passed on unchanged as father, so
    // that part numbers from deeper levels are also removed from the collection of the product at
    // the top, not from that of their direct parent.
    if (childReference && childReference->GetNumberOfInstances() <= 1) {
      RemoveObjectInNameServer(fatherReference, child, /*recursive=*/1);
    }
  }
}

unsigned char KIVPrdPrivateServices::IsConflictPartNumberCheckActivated() {
  return KIVPrdConflictNameCheckServerice::IsNewConflictPartNumberCheckActivated();
}

// Answers S_OK whatever the service returns.
HRESULT KIVPrdPrivateServices::SetConflictPartNumberCheckActivation(unsigned char on) {
  (void)KIVPrdConflictNameCheckServerice::SetNewConflictPartNumberCheckActivation(on);
  return S_OK;
}

HRESULT KIVPrdPrivateServices::AddComponentWithConflictPartNumberCheck(KIVIAProducts* products,
                                                                       KIVIAProduct* product,
                                                                       KIVIAProduct*& component) {
  // Cleared first, so that the caller finds null when `products` is rejected below.
  component = nullptr;
  const KIVIAProducts_var held(products);
  if (!held) return E_INVALIDARG;
  (void)SetConflictPartNumberCheckActivation(1);
  // Switches the check off on every way out, after AddComponent has returned. The check is off
  // after this call, even when it was on before.
  const KIVScopeEnd off([] { (void)SetConflictPartNumberCheckActivation(0); });
  return held->AddComponent(product, component);
}
