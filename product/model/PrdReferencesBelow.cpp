#include "product/model/PrdReferencesBelow.h"

#include <vector>

#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecStructure.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdWalks.h"

namespace {

/// The product that knows which components are active in this one. An instance without copies of
/// its components shows the same ones as its reference. The reference is asked then, so that no
/// copies have to be made.
KIVIProduct_var ModelOf(KIVIProduct_var product) {
  while (product && FAILED(product->IsReference()) &&
         KIVSpecCopies::ListExisting(product, kPrdKeys.ASMPRODUCT_Component).IsEmpty()) {
    product = KIVSpecStructure::ReferenceOf(product);
  }
  return product;
}

}  // namespace

std::unordered_set<KIVIProduct_var> PrdReferencesBelow(const KIVIProduct_var& top) {
  std::unordered_set<KIVIProduct_var> references, entered;
  for (std::vector<KIVIProduct_var> waiting{top}; !waiting.empty();) {
    const KIVIProduct_var product = ModelOf(waiting.back());
    waiting.pop_back();
    if (!product || !entered.insert(product).second) continue;
    for (const KIVIProduct_var& child : PrdListChildren(product)) {
      const KIVIProduct_var reference = child->GetReferenceProduct();
      if (!reference) continue;
      references.insert(reference);
      waiting.push_back(child);
    }
  }
  return references;
}
