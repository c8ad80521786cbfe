// A shape may be a whole structure, in documents of its own. Showing it must not bring a product
// into itself.

#include <memory>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVIExternalLink.h"
#include "platform/document/KIVIExternalLinks.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/services/KIVPrdRealPrivateServices.h"
#include "product/services/PrdRoots.h"
#include "product/services/PrdWalks.h"

// Each reference is searched once, however often it is used, and no instance is expanded.
unsigned char KIVPrdRealPrivateServices::CyclicityBetweenProducts(
    KIVListValKIVBaseUnknown_var* references, const KIVIProduct_var& top) {
  if (!references || !top) return 0;
  std::unordered_set<const KIVBaseUnknown*> searched;
  for (std::vector<KIVIProduct_var> waiting = {top}; !waiting.empty();) {
    const KIVIProduct_var reference = waiting.back()->GetReferenceProduct();
    waiting.pop_back();
    if (!reference || !searched.insert(reference.GetComponent()).second) continue;
    if (references->Locate(reference)) return 1;
    for (KIVIProduct_var& child : PrdListChildren(reference)) waiting.push_back(std::move(child));
  }
  return 0;
}

unsigned char KIVPrdRealPrivateServices::CyclicityTestForShapeActivation(
    const KIVIProduct_var& product, const KIVIPrdRepresentation_var& representation) {
  if (!product) return 0;
  KIVDocument* const document = KIVPrdRepServices::GetDocumentInSession(representation, 1);
  if (!document || document->IsAKindOf("KIVPart")) return 0;  // without looking for its root
  if (KIVPrdIsAProductFromKIVPart(PrdGiveDocRootProduct(document))) return 0;
  KIVListValKIVBaseUnknown_var* listed = nullptr;
  if (const KIVIExternalLinks_var linking{document}) (void)linking->ListLinks(listed);
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> links(listed);
  if (!links || links->IsEmpty()) return 0;

  KIVListValKIVBaseUnknown_var forbidden{KIVBaseUnknown_var(product)};
  for (auto father = product->GetFatherProduct(); father; father = father->GetFatherProduct()) {
    forbidden.Append(KIVBaseUnknown_var(father->GetReferenceProduct()));
  }
  for (const KIVIExternalLink_var link : *links) {
    KIVIDocRoots_var linked = link ? link->GetPointedObject() : nullptr;
    if (linked && CyclicityBetweenProducts(&forbidden, PrdGiveDocRootProduct(linked))) return 1;
  }
  return 0;
}
