/*
 * Finds the reference products of a container in two passes, and starts a container for product
 * structure. The first pass drops products whose father is a product, so that the second asks
 * IsReference of the remaining candidates only. Both passes keep the order in which the container
 * hands out its members.
 */
#include "product/model/PrdContainerReferences.h"

#include <utility>

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIPrdInit.h"
#include "product/interfaces/KIVIProduct.h"

KIVListValKIVIProduct_var PrdListContainerReferences(const KIVIContainer_var& container) {
  // Most members of the container lie below a product, and are components. They are left out first.
  KIVListValKIVIProduct_var candidates;
  container->VisitMembers("KIVIProduct", [&](KIVBaseUnknown* member) {
    const KIVISpecObject_var father = KIVISpecObject_var(member)->GetFather();
    if (!father || !father->Answers<KIVIProduct>()) candidates.Append(member);
    return true;
  });

  KIVListValKIVIProduct_var references;
  // The reference is not const because each match is moved out of the list, which is not used
  // again.
  for (KIVIProduct_var& product : candidates) {
    if (SUCCEEDED(product->IsReference())) references.Append(std::move(product));
  }
  return references;
}

HRESULT PrdInitContainerForPrdStructure(KIVIContainer* container) {
  if (!container) return E_UNEXPECTED;
  const KIVIPrdInit_var init(container);
  return init ? init->Init() : E_NOINTERFACE;
}
