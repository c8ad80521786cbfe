// A shape may be a whole structure, in documents of its own. Showing it must not bring a product
// into itself.

#include <memory>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVIExternalLink.h"
#include "platform/document/KIVIExternalLinks.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "product/documents/PrdCycles.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdPartNumbers.h"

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

// Climbs from reference to reference: the copies between them may not have been made.
unsigned char PrdTestCycle(const KIVIProduct_var& target, const KIVIProduct_var& inserted,
                           unsigned char partNumbers) {
  if (!target || !inserted) return 0;
  const KIVIProduct_var reference = inserted->GetReferenceProduct();
  const bool comparesNames = partNumbers && PrdPartNumberCheck();
  const auto isInserted = [&](const KIVIProduct_var& product) {
    return (reference && product->GetReferenceProduct() == reference) ||
           (comparesNames && product->GetPartNumber() == inserted->GetPartNumber());
  };
  if (isInserted(target)) return 1;

  std::unordered_set<KIVBaseUnknown*> seen;
  for (std::vector<KIVISpecObject_var> open{KIVISpecObject_var(target->GetReferenceProduct())};
       !open.empty();) {
    const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(open.back()));
    open.pop_back();
    for (KIVBaseUnknown_var instance; instances && SUCCEEDED(instances->Next(instance));) {
      KIVIProduct_var user = KIVISpecObject_var(instance)->GetFather();
      for (; user && seen.insert(user.GetComponent()).second; user = user->GetFatherProduct()) {
        if (isInserted(user)) return 1;
        open.emplace_back(user);
      }
    }
  }
  return 0;
}

int PrdCycleRefence(KIVIProduct* product, int) {
  if (!product) return 0;
  int repeats = 0;
  std::unordered_set<KIVIProduct_var> seen{product};
  for (std::vector<KIVIProduct_var> open{product}; !open.empty();) {
    const KIVIProduct_var reference = open.back()->GetReferenceProduct();
    open.pop_back();
    if (!reference) continue;
    for (KIVIProduct_var& child : PrdListChildren(reference)) {
      if (seen.insert(child).second) {
        open.push_back(std::move(child));
      } else {
        ++repeats;
      }
    }
  }
  return repeats;
}
