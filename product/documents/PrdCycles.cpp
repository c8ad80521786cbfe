// A structure must never contain itself: neither by an insertion, nor by a shape that is a whole
// structure in documents of its own.

#include "product/documents/PrdCycles.h"

#include <memory>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVIExternalLink.h"
#include "platform/document/KIVIExternalLinks.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdPartNumbers.h"

namespace {

/// Whether one reference uses the other, at any depth and active or not. Loads on the way what it
/// may.
bool Uses(const KIVIProduct_var& outer, const KIVIProduct_var& inner) {
  std::unordered_set<KIVIProduct_var> seen{outer};
  for (std::vector<KIVIProduct_var> open{outer}; !open.empty();) {
    const KIVListValKIVBaseUnknown_var components = PrdAllComponentsOf(open.back());
    open.pop_back();
    for (const KIVIProduct_var component : components) {
      KIVIProduct_var reference = component->GetReferenceProduct();
      if (!reference || !seen.insert(reference).second) continue;
      if (reference == inner) return true;
      open.push_back(std::move(reference));
    }
  }
  return false;
}

/// Whether one of the references that use this one, at any depth and active or not, is the one
/// looked for. Climbs, meeting each reference once: what a father is used in is mostly little.
template <class Test>
bool IsUsedIn(const KIVIProduct_var& reference, Test isLookedFor) {
  std::unordered_set<KIVBaseUnknown*> seen;
  for (std::vector<KIVISpecObject_var> open{KIVISpecObject_var(reference)}; !open.empty();) {
    const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListInstances(open.back()));
    open.pop_back();
    for (KIVBaseUnknown_var instance; instances && SUCCEEDED(instances->Next(instance));) {
      KIVISpecObject_var user = KIVISpecObject_var(instance)->GetRootFather();
      if (!user || !seen.insert(user.GetComponent()).second) continue;
      if (isLookedFor(KIVIProduct_var(user))) return true;
      open.push_back(std::move(user));
    }
  }
  return false;
}

}  // namespace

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

bool PrdContains(const KIVIProduct_var& outer, const KIVIProduct_var& inner) {
  if (!outer || !inner) return false;
  if (outer == inner) return true;
  if (!KIVISpecAttrAccess_var(outer)->HasValue(kPrdKeys.ASMPRODUCT_Component)) return false;
  // No way leads up through a document that is not loaded.
  if (KIVAnyLinkWaits()) return Uses(outer, inner);
  return IsUsedIn(inner, [&](const KIVIProduct_var& user) { return user == outer; });
}

unsigned char PrdTestCycle(const KIVIProduct_var& target, const KIVIProduct_var& inserted,
                           unsigned char partNumbers) {
  if (!target || !inserted) return 0;
  const KIVIProduct_var design = target->GetReferenceProduct();
  if (PrdContains(inserted->GetReferenceProduct(), design)) return 1;
  if (!partNumbers || !PrdPartNumberCheck()) return 0;
  const KIVUnicodeString name = inserted->GetPartNumber();
  const auto isNamesake = [&](const KIVIProduct_var& user) {
    return user->GetPartNumber() == name;
  };
  return isNamesake(target) || (design && IsUsedIn(design, isNamesake));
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
