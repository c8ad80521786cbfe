#include "product/context/PrdContextsAt.h"

#include <unordered_set>

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "product/context/KIVPrdCtxInput.h"
#include "product/context/PrdContextRepositories.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/services/KIVPrdServices.h"
#include "product/services/PrdConnectors.h"
#include "product/services/PrdQueries.h"

namespace {

/// That of the component and those below it, each once.
std::vector<KIVIProduct_var> ReferencesOf(const KIVIProduct_var& component) {
  std::vector<KIVIProduct_var> references;
  std::unordered_set<KIVIProduct_var> seen;
  const auto add = [&](const KIVIProduct_var& product) {
    const KIVIProduct_var reference = product->GetReferenceProduct();
    if (reference && seen.insert(reference).second) references.push_back(reference);
  };
  add(component);
  for (std::size_t next = 0; next < references.size(); ++next) {
    for (const KIVBaseUnknown_var& child : PrdAllComponentsOf(references[next])) add(child);
  }
  return references;
}

/// Whether the product is the component, as some father shows it.
bool Shows(KIVISpecObject_var product, const KIVISpecObject_var& component) {
  while (product && product != component) product = product->GetReference();
  return !!product;
}

}  // namespace

KIVIProduct_var PrdContextsAt::Place::Find(const KIVIProduct_var& successor) const {
  KIVIProduct_var product =
      father ? successor->FindInstance(father) : successor->GetReferenceProduct();
  for (const KIVUnicodeString& name : names) {
    product = KIVIProduct_var::Adopt(KIVPrdServices::PrdGetProductByName(product, name));
  }
  return product;
}

std::optional<PrdContextsAt::Place> PrdContextsAt::PlaceOf(KIVIProduct_var product) const {
  Place place;
  const KIVIProduct_var reference = m_component->GetReferenceProduct();
  for (; product; product = product->GetFatherProduct()) {
    if (product == reference) return place;
    if (Shows(product, m_component)) {
      place.father = product->GetFatherProduct();
      return place;
    }
    place.names.insert(place.names.begin(), PrdInstanceNameOf(product));
  }
  return std::nullopt;
}

PrdContextsAt::PrdContextsAt(const KIVIProduct_var& component)
    : m_component(component), m_father(component->GetFatherProduct()) {
  for (const KIVIProduct_var& reference : ReferencesOf(component)) {
    const PrdContextList contexts(reference);
    for (int index = 1; index <= contexts.Size(); ++index) {
      const KIVIProduct_var product = contexts[index] ? contexts[index].Context() : nullptr;
      const auto place = PlaceOf(product);
      if (!place) continue;
      const bool isInstance = product->GetReferenceProduct() == reference;
      Context context{isInstance ? nullptr : reference, index, *place, {}};

      const auto inputs = contexts[index].ContextualInputs();
      for (std::size_t i = 0; i < inputs.size(); ++i) {
        const KIVISpecAttrAccess_var values(inputs[i]);
        const KIVIConnector_var connector(
            values->GetSpecObject(kPrdKeys.PRDCTXINPUT_CntrPtr, 0, IN_SESSION));
        const auto target = PlaceOf(PrdGetProductOfConnector(connector));
        if (target) context.pointers.push_back({i, *target, connector->GiveReferenceObject()});
      }
      m_contexts.push_back(std::move(context));
    }
  }
}

void PrdContextsAt::MoveTo(const KIVIProduct_var& successor) const {
  if (successor->GetFatherProduct() != m_father) return;
  for (const auto& [designed, index, place, pointers] : m_contexts) {
    const KIVIProduct_var product = place.Find(successor);
    if (!product) continue;
    const PrdContextRepository context =
        PrdContextList(designed ? designed : product->GetReferenceProduct())[index];
    const KIVIProduct_var former = context ? context.Context() : product;
    if (former == product || (former && place.father)) continue;

    (void)context.SetContext(product);
    for (const KIVPrdInputAdapter_var& input : context.PlainInputs()) {
      (void)input->SwapContext(product);
    }
    const auto inputs = context.ContextualInputs();
    for (const KIVPrdCtxInput_var input : inputs) input->ReplaceContext(product);
    for (const auto& [input, at, object] : pointers) {
      const KIVIProduct_var neighbour = at.Find(successor);
      if (!neighbour || !object || object->IsNull() || input >= inputs.size()) continue;
      (void)inputs[input]->SetObject(neighbour->AddConnector(object, nullptr));
    }
  }
}
