/*
 * Walks three kinds of graph: the components below a product, the instances of a feature, and the
 * documents that point at a document. The recursive walks append to a list that the caller passes
 * down, and they do not clear it first. The document walks also carry a set of what is already
 * listed, which ends them on a ring; the component walks keep no such set and count on a finite
 * tree. The instance walks hand each feature to a visitor, and two of them filter with PrdIsInUse.
 * A few small helpers for names and identifiers follow at the end.
 */
#include "product/model/PrdWalks.h"

#include <span>
#include <unordered_set>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIUserId.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecIterator.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/representation/KIVIPrsRep.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdRoots.h"

namespace {

// Depth first, and a document comes before those that point at it. With A pointed at by B and C,
// and C by D, a walk from A appends C, D, B, since the loop runs from the last entry to the first.
// The starting document is not put into `listed`, so on a ring it is appended too, once.
void AppendPointing(KIVListPtrKIVDocument& documents, KIVDocument* document,
                    std::unordered_set<KIVDocument*>& listed) {
  const KIVListPtrKIVDocument pointing = document->IsPointedBy(1);
  for (int position = pointing.Size(); position >= 1; --position) {
    KIVDocument* const next = pointing[position];
    // The insertion comes before the recursive call. On a ring, the second arrival at a document
    // fails to insert and stops there; without this the recursion would not end.
    if (!next || next->IsNull() || !listed.insert(next).second) continue;
    documents.Append(next);
    AppendPointing(documents, next, listed);
  }
}

// Takes null as an empty text, and a text shorter than `count` whole. The view points into the
// caller's characters, so it must not outlive them.
std::string_view AtMost(std::size_t count, const char* text) {
  return std::string_view(text ? text : "").substr(0, count);
}

}  // namespace

// The direct children are collected apart and appended last, so everything deeper comes before
// them. With children A and B, where A holds A1 and B holds B1, the result is A1, B1, A, B.
KIVListValKIVBaseUnknown_var PrdListPresentBelow(const KIVIProduct_var& product,
                                                 bool includeInactive) {
  KIVListValKIVBaseUnknown_var below, children;
  for (const KIVISpecObject_var& child :
       KIVSpecCopies::ListPresent(product, kPrdKeys.ASMPRODUCT_Component)) {
    const KIVIPrdGhost_var component(child);
    // Skipping a child also skips all that is below it, even active components.
    if (!component || (!includeInactive && !component->IsActive())) continue;
    below.Append(PrdListPresentBelow(component, includeInactive));
    children.Append(KIVBaseUnknown_var(child));
  }
  below.Append(children);
  return below;
}

std::vector<KIVIProduct_var> PrdListChildren(const KIVIProduct_var& product) {
  // The list from GetChildren belongs to the caller, so it is held here and freed on return. The
  // product itself must not be null.
  const std::unique_ptr<KIVListValKIVBaseUnknown_var> children(product->GetChildren("KIVIProduct"));
  if (!children) return {};
  return std::vector<KIVIProduct_var>(children->begin(), children->end());
}

// Visits the feature first, then what the iterator yields. Without an iterator, the feature is the
// only one visited.
void PrdForEachInstance(const KIVISpecObject_var& feature,
                        const std::function<void(const KIVBaseUnknown_var&)>& visit) {
  if (!feature) return;
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListAllInstances(feature));
  visit(feature);
  // The walk ends at the first failing code. S_FALSE would count as one more element.
  for (KIVBaseUnknown_var next; instances && SUCCEEDED(instances->Next(next));) visit(next);
}

void PrdForEachStoredInstance(const KIVISpecObject_var& feature,
                              const std::function<void(const KIVBaseUnknown_var&)>& visit) {
  if (!feature) return;
  const std::unique_ptr<KIVSpecIterator> stored(KIVSpecListAllConcreteInstances(feature));
  // The feature itself is visited without a test whether it is stored.
  visit(feature);
  for (KIVBaseUnknown_var next; SUCCEEDED(stored->Next(next));) visit(next);
}

bool PrdIsInUse(const KIVBaseUnknown_var& feature) {
  return feature->HasDataExtension() || PrdIsStored(feature);
}

// The filter applies to the feature itself as well, so `visit` may not be called at all. The two
// walks beside it visit their feature in any case.
void PrdForEachInstanceInUse(const KIVISpecObject_var& feature,
                             const std::function<void(const KIVBaseUnknown_var&)>& visit) {
  PrdForEachInstance(feature, [&](const KIVBaseUnknown_var& each) {
    if (PrdIsInUse(each)) visit(each);
  });
}

void PrdForEachSingledOut(const KIVISpecObject_var& feature,
                          const std::function<void(const KIVBaseUnknown_var&)>& visit) {
  if (!feature) return;
  const std::unique_ptr<KIVSpecIterator> instances(KIVSpecListAllSingledOut(feature));
  visit(feature);
  for (KIVBaseUnknown_var next; SUCCEEDED(instances->Next(next));) {
    if (PrdIsInUse(next)) visit(next);
  }
}

// Appends the product after everything below it, and later siblings before earlier ones. A root
// with A and B, where B holds B1, gives B1, B, A, root. A product that is not authorized drops out
// with its whole subtree.
void KIVPrdServices::GetAllChildrenFromPrd(const KIVIProduct_var& product,
                                           KIVListValKIVBaseUnknown_var& children) {
  if (!KIVPrdRealPrivateServices::ConnectAndVisualizeAutorized(product)) return;
  const std::vector<KIVIProduct_var> components = PrdListChildren(product);
  for (auto component = components.rbegin(); component != components.rend(); ++component) {
    GetAllChildrenFromPrd(*component, children);
  }
  children.Append(product);
}

void KIVPrdServices::ExpandPrdToListOfDocId(const KIVIProduct_var& product,
                                            KIVListValKIVBaseUnknown_var& docIds) {
  KIVListValKIVBaseUnknown_var products;
  GetAllChildrenFromPrd(product, products);

  // Instances that share one representation are expanded once. The test is on the representation,
  // not on the document, so two representations that name the same document list it twice.
  std::unordered_set<KIVIPrsRep_var> seen;
  for (const KIVBaseUnknown_var& member : products) {
    const KIVIPrsRep_var shapes = PrdDefaultRepOf(member);
    if (!shapes || !seen.insert(shapes).second) continue;

    for (const KIVBaseUnknown_var& id : TakeList(shapes->ListDocIds())) {
      if (id) docIds.Append(id);
    }
  }
}

// If the father is itself an instance, the answer is the counterpart of the product in the
// father's reference. If the father is a root without a reference, the product is already the
// first one. In other cases the answer is null.
KIVIProduct_var KIVPrdPrivateServices::PrdGiveFirstInstance(const KIVIProduct_var& product) {
  const KIVIProduct_var father = product ? product->GetFatherProduct() : nullptr;
  if (!father) return nullptr;
  if (const KIVIProduct_var reference = father->GetReferenceProduct()) {
    return product->FindInstance(reference);
  }
  return father->GetFatherProduct() ? nullptr : product;
}

HRESULT KIVPrdPrivateServices::GetFrontierProducts(const KIVIProduct_var& product,
                                                   KIVListValKIVBaseUnknown_var& products) {
  if (!product) return S_OK;
  for (const KIVIProduct_var& child : PrdListChildren(product)) {
    const KIVIProduct_var reference = child->GetReferenceProduct();
    // A child without a reference counts as a frontier unless its link is broken. A broken one is
    // neither listed nor entered.
    const bool isElsewhere = !reference && PrdPresenceOf(child) != PrdPresence::Broken;
    // A frontier product ends the descent, so nothing below it is listed. Only children whose
    // reference is not a root product are entered.
    if (isElsewhere || KIVPrdIsItARootProduct(reference)) {
      products.Append(child);
    } else if (reference) {
      (void)GetFrontierProducts(child, products);
    }
  }
  return S_OK;
}

HRESULT KIVPrdPrivateServices::ProductIsInAScene(const KIVIProduct_var& product,
                                                 unsigned char& inScene) {
  // Set before the checks, so the output is defined even when E_FAIL is returned.
  inScene = 0;
  const KIVISpecObject_var feature(product);
  const KIVISpecObject_var top = feature ? feature->GetRootFather() : nullptr;
  const KIVIUserId_var container = top ? top->GetFeatContainer() : nullptr;
  if (!container) return E_FAIL;
  static const KIVUnicodeString kScenes = "prodScenes";
  inScene = container->GetUserId() == kScenes;
  return S_OK;
}

void KIVPrdPrivateServices::GetAllPointingDocsList(KIVListPtrKIVDocument& documents,
                                                   KIVDocument* document) {
  if (!document) return;
  // Documents that the caller has already put in the list are neither appended again nor followed,
  // so what points at them is reached only by another way.
  std::unordered_set<KIVDocument*> listed(documents.begin(), documents.end());
  AppendPointing(documents, document, listed);
}

// One set serves all the walks, so a document that points at several of the inputs appears once.
// An input appears too if something in the walk leads to it. The inputs must not be null.
KIVListPtrKIVDocument PrdListPointingAtAny(const KIVListPtrKIVDocument& documents) {
  KIVListPtrKIVDocument pointing;
  std::unordered_set<KIVDocument*> listed;
  for (KIVDocument* const document : documents) AppendPointing(pointing, document, listed);
  return pointing;
}

// Without a document the result still ends in the dot: "Valve" gives "Valve.".
KIVUnicodeString KIVPrdRealPrivateServices::ComputePossiblePath(KIVDocument* document,
                                                                const KIVUnicodeString& fileName) {
  return fileName + "." + (document ? document->IsA() : "");
}

HRESULT KIVPrdRealPrivateServices::SetSpecName(const KIVISpecObject_var& feature,
                                               const KIVUnicodeString& name) {
  return feature ? KIVOsmSetName(feature, name) : E_INVALIDARG;
}

void ExploseFileNameToNameAndType(const KIVUnicodeString& fileName, KIVUnicodeString& name,
                                  KIVUnicodeString& type) {
  // A copy, because `name` or `type` may be the same object as `fileName`; writing `name` would
  // then spoil the text that `type` is cut from.
  const KIVUnicodeString whole = fileName;
  const int dot = whole.SearchSubString(".", 0, 2);
  name = dot < 0 ? "" : whole.SubString(0, dot);
  // "Valve.part" has its dot at 5, so the type starts at 6. The length passed is that of the whole
  // text, 10, which is only an upper bound for the 4 characters left.
  type = dot < 0 ? "" : whole.SubString(dot + 1, whole.GetLengthInChar());
}

// The 16 bytes give 32 upper-case digits, high half first, so 0x3F becomes "3F". A short `c` or
// `d` is not padded, so the place where `e` starts depends on their lengths.
KIVUnicodeString BuildWUMBuuid(const unsigned char a[8], const unsigned char b[8], const char* c,
                               const char* d, const char* e) {
  constexpr const char* kDigits = "0123456789ABCDEF";
  std::string text;
  for (const unsigned char* block : {a, b}) {
    // An array parameter is only a pointer, so the length 8 has to be given again. Both blocks
    // must really hold 8 bytes.
    for (const unsigned char byte : std::span(block, 8)) {
      text += kDigits[byte / 16];
      text += kDigits[byte % 16];
    }
  }
  return text.append(AtMost(8, c)).append(AtMost(18, d)).append(e ? e : "").c_str();
}

// The caller gives up one reference here, and must not use the pointer afterwards unless it holds
// another.
int ApplyReleaseOnKIVIProduct(KIVIProduct* product) {
  if (product) product->Release();
  return 0;
}
