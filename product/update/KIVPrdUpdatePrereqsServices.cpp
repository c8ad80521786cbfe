#include "product/update/KIVPrdUpdatePrereqsServices.h"

#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdWalks.h"
#include "product/update/KIVPrdUpdateListener.h"
#include "product/update/KIVPrdUpdatePrecedenceGraph.h"

namespace {

/// How often products that depend on each other are updated. Shapes that do so never come to rest,
/// and the update is refused.
constexpr int kMostRounds = 10;

/// The product that holds the connector at which a contextual input points, or empty.
KIVIProduct_var PointedProductOf(const KIVIPrdContextInput_var& input) {
  KIVBaseUnknown_var target;
  if (!input || FAILED(input->GetObject(target.Out()))) return nullptr;
  const KIVIConnector_var connector(target);
  return connector ? KIVIProduct_var(connector->GiveAssociatedConnectable()) : nullptr;
}

/// The products in whose context the reference was designed.
std::vector<KIVIProduct_var> GetUpdateContextualAncestries(const KIVIProduct_var& reference) {
  std::vector<KIVIProduct_var> products;
  for (int context = 1, count = reference->GetContextCount(); context <= count; ++context) {
    KIVListValKIVBaseUnknown_var* list = nullptr;
    if (FAILED(reference->GetObjectsFromContext(context, list))) continue;
    for (const KIVBaseUnknown_var& input : TakeList(list)) {
      if (const KIVIProduct_var product = PointedProductOf(input)) products.push_back(product);
    }
  }
  return products;
}

void AppendReferences(const std::vector<KIVIProduct_var>& products,
                      KIVListValKIVBaseUnknown_var& references) {
  for (const KIVIProduct_var& product : products) {
    if (const KIVIProduct_var reference = product->GetReferenceProduct()) {
      references.Append(reference);
    }
  }
}

bool LiesBelow(const KIVIProduct_var& component, const KIVIProduct_var& product,
               KIVPrdUpdateListener& listener) {
  for (KIVIProduct_var father = component->GetFatherProduct(); father;
       father = father->GetFatherProduct()) {
    if (father == product) return true;
    if (SUCCEEDED(father->IsReference())) {
      return father == product->GetReferenceProduct() || listener.MustBeUpdated(father);
    }
  }
  return false;
}

}  // namespace

HRESULT KIVPrdUpdatePrereqsServices::KIVPrdUpdatePrereqs(const KIVIProduct_var& product,
                                                         const KIVBaseUnknown_var& domain) {
  KIVBaseUnknown* const pUnkRoot = product.GetComponent();
  KIV_ASSERT(pUnkRoot);

  KIVListValKIVBaseUnknown_var ordered;
  const bool hasRing =
      KIVPrdUpdatePrecedenceGraph(GetPrdUpdateAncestry, pUnkRoot).SortByLevel(ordered) != 0;

  const auto listener = KIVPrdUpdateListener_var::Adopt(KIVPrdGetUpdateListener());
  // Two parts can each use a face of the other, and neither face depends on itself. Then the order
  // of the parts is not that of the faces, so what an update puts out of date is updated once more.
  bool isDone = false;
  for (int round = 0; !isDone && round < (hasRing ? kMostRounds : 1); ++round) {
    isDone = true;
    for (const KIVISpecObject_var feature : ordered) {
      if (!feature || feature == product || feature->IsUpToDate(domain)) continue;
      if (!listener->MustBeUpdated(feature)) continue;
      feature->Update(domain);
      if (feature->IsUpToDate(domain)) isDone = false;
    }
  }
  if (hasRing && !isDone) {
    // A shape that depends on itself would be another one after each update.
    for (const KIVISpecObject_var feature : ordered) {
      if (!feature || feature == product || feature->IsUpToDate(domain)) continue;
      if (!listener->MustBeUpdated(feature)) continue;
      PrdNewError("ProductERR_8591", {KIVIProduct_var(feature)->GetPartNumber()})->raise();
    }
  }
  if (ordered.IsEmpty()) return S_OK;

  for (const KIVIProduct_var component : KIVSpecListOutOfDate("KIVIProduct")) {
    if (component == product || SUCCEEDED(component->IsReference())) continue;
    const KIVISpecObject_var reference = component->GetReferenceProduct();
    if (!listener->MustBeUpdated(reference) || !reference->IsUpToDate(domain)) continue;
    if (LiesBelow(component, product, *listener)) KIVISpecObject_var(component)->Update(domain);
  }
  return S_OK;
}

int KIVPrdUpdatePrereqsServices::GetPrdUpdateAncestry(const KIVISpecObject_var& feature,
                                                      KIVListValKIVBaseUnknown_var& ancestors) {
  const KIVIProduct_var product(feature);
  if (!product) return 1;

  if (const KIVIProduct_var reference = product->GetReferenceProduct()) {
    AppendReferences(GetUpdateContextualAncestries(reference), ancestors);
  }
  AppendReferences(PrdListChildren(product), ancestors);
  ancestors.RemoveDuplicates();
  return 0;
}
