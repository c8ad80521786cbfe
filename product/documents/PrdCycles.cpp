// A structure must never contain itself. This is checked for insertions, and for shapes that come
// from the document of a whole assembly.

#include "product/documents/PrdCycles.h"

#include <algorithm>
#include <memory>
#include <unordered_set>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocRoots.h"
#include "platform/document/KIVIExternalLink.h"
#include "platform/document/KIVIExternalLinks.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/naming/PrdPartNumbers.h"

namespace {

/// Whether the reference `outer` contains `inner`, at any depth. Inactive components count. Loads
/// documents on the way where the settings allow it.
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

/// A walk down from a reference, one component a step. Loads nothing.
class ReferencesBelow {
 public:
  explicit ReferencesBelow(const KIVIProduct_var& top) : m_open{top.GetComponent()} {}

  /// Visits the next component. False when there is none left.
  bool Step() {
    KIVISpecAttrKey* const components = kPrdKeys.ASMPRODUCT_Component;
    while (m_component >= KIVSpecStructure::SizeOf(m_open[m_searched], components)) {
      m_component = 0;
      if (++m_searched == m_open.size()) return false;
    }
    const KIVBaseUnknown* const reference = KIVSpecStructure::StartUpOf(
        KIVSpecStructure::ElementAt(m_open[m_searched], components, ++m_component));
    if (reference && m_met.insert(reference).second) m_open.push_back(reference);
    return true;
  }

  const std::unordered_set<const KIVBaseUnknown*>& Met() const { return m_met; }

 private:
  const KIVNoLoadScope m_noLoad;
  std::vector<const KIVBaseUnknown*> m_open;
  std::unordered_set<const KIVBaseUnknown*> m_met;
  std::size_t m_searched = 0;
  /// The position of the last component of m_open[m_searched] that was searched.
  int m_component = 0;
};

/// Walks from a reference up to all references that use it. Inactive components count. Each step
/// visits one instance.
class ReferencesAbove {
 public:
  explicit ReferencesAbove(const KIVIProduct_var& reference)
      : m_instances(KIVSpecListInstances(KIVISpecObject_var(reference))) {}

  /// Visits the next instance. False when there is none left.
  bool Step() {
    KIVBaseUnknown_var instance;
    while (!m_instances || FAILED(m_instances->Next(instance))) {
      if (m_open.empty()) return false;
      m_instances.reset(KIVSpecListInstances(m_open.back()));
      m_open.pop_back();
    }
    KIVISpecObject_var user = KIVISpecObject_var(instance)->GetRootFather();
    if (user && m_met.insert(user.GetComponent()).second) m_open.push_back(std::move(user));
    return true;
  }

  const std::unordered_set<const KIVBaseUnknown*>& Met() const { return m_met; }

 private:
  std::unique_ptr<KIVSpecIterator> m_instances;
  std::vector<KIVISpecObject_var> m_open;
  std::unordered_set<const KIVBaseUnknown*> m_met;
};

}  // namespace

// 1 when `top` is made from one of the references or contains an instance of one. Each reference is
// searched once, however often it is used.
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
  if (!document || document->IsAKindOf("KIVPart")) return 0;  // a part contains no assembly
  // The shape lies in the document of the product's own reference, and so cannot close a ring.
  if (const KIVIProduct_var reference = product->GetReferenceProduct();
      reference && PrdDocumentOf(reference) == document) {
    return 0;
  }
  if (KIVPrdIsAProductFromKIVPart(PrdGiveDocRootProduct(document))) return 0;
  KIVListValKIVBaseUnknown_var* listed = nullptr;
  if (const KIVIExternalLinks_var linking{document}) (void)linking->ListLinks(listed);
  const KIVListValKIVBaseUnknown_var links = TakeList(listed);
  if (links.IsEmpty()) return 0;

  KIVListValKIVBaseUnknown_var forbidden{KIVBaseUnknown_var(product)};
  for (auto father = product->GetFatherProduct(); father; father = father->GetFatherProduct()) {
    forbidden.Append(KIVBaseUnknown_var(father->GetReferenceProduct()));
  }
  for (const KIVIExternalLink_var link : links) {
    KIVIDocRoots_var linked = link ? link->GetPointedObject() : nullptr;
    if (linked && CyclicityBetweenProducts(&forbidden, PrdGiveDocRootProduct(linked))) return 1;
  }
  return 0;
}

bool PrdContains(const KIVIProduct_var& outer, const KIVIProduct_var& inner) {
  if (!outer || !inner) return false;
  if (outer == inner) return true;
  if (KIVSpecStructure::SizeOf(outer, kPrdKeys.ASMPRODUCT_Component) <= 0) return false;
  // The search upwards cannot pass through an assembly that is not loaded.
  if (KIVAnyLinkToAssemblyWaits()) return Uses(outer, inner);
  // Searches down from `outer` and up from `inner` in turn, until one of the two ends. A large
  // assembly is mostly used in few others, and an often used one is mostly small, so one search
  // ends early.
  ReferencesBelow below(outer);
  ReferencesAbove above(inner);
  while (below.Step() && above.Step()) continue;
  return below.Met().contains(inner.GetComponent()) || above.Met().contains(outer.GetComponent());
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
  if (isNamesake(target)) return 1;
  if (!design) return 0;
  ReferencesAbove above(design);
  while (above.Step()) continue;
  return std::any_of(above.Met().begin(), above.Met().end(), isNamesake);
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
