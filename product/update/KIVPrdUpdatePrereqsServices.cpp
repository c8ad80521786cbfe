#include "product/update/KIVPrdUpdatePrereqsServices.h"

#include <unordered_map>
#include <unordered_set>

#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPrdPublication.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPrsLateDependencies.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdWalks.h"
#include "product/update/KIVPrdUpdateInputs.h"
#include "product/update/KIVPrdUpdateListener.h"
#include "product/update/KIVPrdUpdatePrecedenceGraph.h"
#include "product/update/PrdShapeUpdates.h"

namespace {

/// The connector at which a contextual input points, or empty.
KIVIConnector_var PointedConnectorOf(const KIVIPrdContextInput_var& input) {
  KIVBaseUnknown_var target;
  return input && SUCCEEDED(input->GetObject(target.Out())) ? KIVIConnector_var(target) : nullptr;
}

/// The product with the public name that a contextual input follows, or empty.
KIVIProduct_var PublisherOf(const KIVIPrsLateDependencies_var& input) {
  KIVListValKIVBaseUnknown_var* modifiers = nullptr;
  KIVBaseUnknown_var relay;
  if (input) (void)input->GetDependencies(modifiers, relay, /*action=*/1);
  TakeList(modifiers);
  return KIVIPrdPublication_var(relay) ? KIVISpecObject_var(relay)->GetFather() : nullptr;
}

/// The products in whose context the reference was designed.
std::vector<KIVIProduct_var> GetUpdateContextualAncestries(const KIVIProduct_var& reference) {
  std::vector<KIVIProduct_var> products;
  for (int context = 1, count = reference->GetContextCount(); context <= count; ++context) {
    KIVListValKIVBaseUnknown_var* list = nullptr;
    if (FAILED(reference->GetObjectsFromContext(context, list))) continue;
    for (const KIVBaseUnknown_var& input : TakeList(list)) {
      const KIVIConnector_var connector = PointedConnectorOf(input);
      const KIVIProduct_var product = connector ? connector->GiveAssociatedConnectable() : nullptr;
      if (product) products.push_back(product);
      // An assembly renews its publications when it is updated itself.
      if (const KIVIProduct_var publisher = PublisherOf(input)) products.push_back(publisher);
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

int GetComponentAncestry(const KIVISpecObject_var& feature,
                         KIVListValKIVBaseUnknown_var& ancestors) {
  AppendReferences(PrdListChildren(feature), ancestors);
  return 0;
}

/// The shapes of parts that use each other, though mostly no shape uses itself.
class CrossedShapes {
 public:
  void Add(const KIVIProduct_var& part) {
    for (const KIVISpecObject_var& shape : KIVPrdUpdateInputs::Of(part)->Shapes()) {
      if (m_parts.emplace(shape, part).second) m_shapes.push_back(shape);
    }
  }

  /// Updates each shape after those that it is computed from. Leaves out the ones that are computed
  /// from themselves, and what uses these.
  void Update(const KIVBaseUnknown_var& domain) {
    for (const KIVISpecObject_var& shape : m_shapes) (void)Reach(shape, domain);
  }

  /// Whether a shape of the part was left out.
  bool HasLeftOut(const KIVIProduct_var& part) const { return m_leftOut.contains(part); }
  /// A part with a shape that is computed from itself and would need an update, or empty.
  const KIVIProduct_var& PartInRing() const { return m_partInRing; }

 private:
  enum class State { Open, Reached, LeftOut };

  bool Reach(const KIVISpecObject_var& feature, const KIVBaseUnknown_var& domain) {
    const auto [known, isNew] = m_states.try_emplace(feature, State::Open);
    if (!isNew) return known->second == State::Reached;
    bool isFree = true;
    for (const KIVISpecObject_var& input : InputsOf(feature)) isFree &= Reach(input, domain);
    m_states[feature] = isFree ? State::Reached : State::LeftOut;

    const auto shape = m_parts.find(feature);
    if (shape == m_parts.end() || feature->IsUpToDate(domain)) return isFree;
    const KIVIProduct_var& part = shape->second;
    if (isFree) {
      PrdUpdateShapes({feature}, part, domain);
    } else {
      // The first shape on the way back from where the search has met itself belongs to the ring.
      if (!m_partInRing) m_partInRing = part;
      m_leftOut.insert(part);
    }
    return isFree;
  }

  KIVListValKIVISpecObject_var InputsOf(const KIVISpecObject_var& feature) const {
    const KIVIConnector_var connector = PointedConnectorOf(feature);
    if (!connector) return KIVSpecListInputs(feature);
    KIVISpecObject_var shape = connector->GiveReferenceObject();
    while (shape && !m_parts.contains(shape)) shape = shape->GetFather();
    return shape ? KIVListValKIVISpecObject_var{shape} : KIVListValKIVISpecObject_var();
  }

  std::vector<KIVISpecObject_var> m_shapes;
  std::unordered_map<KIVISpecObject_var, KIVIProduct_var> m_parts;
  std::unordered_map<KIVISpecObject_var, State> m_states;
  std::unordered_set<KIVIProduct_var> m_leftOut;
  KIVIProduct_var m_partInRing;
};

}  // namespace

HRESULT KIVPrdUpdatePrereqsServices::KIVPrdUpdatePrereqs(const KIVIProduct_var& product,
                                                         const KIVBaseUnknown_var& domain) {
  KIVBaseUnknown* const pUnkRoot = product.GetComponent();
  KIV_ASSERT(pUnkRoot);

  const auto listener = KIVPrdUpdateListener_var::Adopt(KIVPrdGetUpdateListener());
  KIVListValKIVBaseUnknown_var ordered;
  CrossedShapes crossed;
  if (KIVPrdUpdatePrecedenceGraph(GetPrdUpdateAncestry, pUnkRoot).SortByLevel(ordered)) {
    // Parts use each other, so their shapes go first. Then a product only has to wait for its
    // components.
    KIVPrdUpdatePrecedenceGraph(GetComponentAncestry, pUnkRoot).SortByLevel(ordered);
    for (const KIVIProduct_var part : ordered) {
      if (part && part != product && listener->MustBeUpdated(part)) crossed.Add(part);
    }
    crossed.Update(domain);
  }
  for (const KIVISpecObject_var feature : ordered) {
    if (!feature || feature == product || feature->IsUpToDate(domain)) continue;
    if (listener->MustBeUpdated(feature) && !crossed.HasLeftOut(feature)) feature->Update(domain);
  }
  if (ordered.IsEmpty()) return S_OK;

  for (const KIVIProduct_var component : KIVSpecListOutOfDate("KIVIProduct")) {
    if (component == product || SUCCEEDED(component->IsReference())) continue;
    const KIVISpecObject_var reference = component->GetReferenceProduct();
    if (!listener->MustBeUpdated(reference) || !reference->IsUpToDate(domain)) continue;
    if (LiesBelow(component, product, *listener)) KIVISpecObject_var(component)->Update(domain);
  }
  const KIVIProduct_var& ring = crossed.PartInRing();
  return ring ? PrdRefuse("ProductERR_8591", {ring->GetPartNumber()}) : S_OK;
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
