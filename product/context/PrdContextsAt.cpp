#include "product/context/PrdContextsAt.h"

#include <unordered_set>

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecCopies.h"
#include "product/context/PrdContextRepositories.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/services/KIVPrdServices.h"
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

PrdContextsAt::PrdContextsAt(const KIVIProduct_var& component)
    : m_father(component->GetFatherProduct()) {
  const KIVIProduct_var top = component->GetReferenceProduct();
  for (const KIVIProduct_var& reference : ReferencesOf(component)) {
    const PrdContextList contexts(reference);
    for (int index = 1; index <= contexts.Size(); ++index) {
      const KIVIProduct_var place = contexts[index] ? contexts[index].Context() : nullptr;
      std::vector<KIVUnicodeString> names;
      KIVIProduct_var level = place;
      for (; level && level != top && !Shows(level, component); level = level->GetFatherProduct()) {
        names.insert(names.begin(), PrdInstanceNameOf(level));
      }
      if (!level) continue;
      const bool isInstance = place->GetReferenceProduct() == reference;
      m_contexts.push_back(
          {isInstance ? nullptr : reference, index, level->GetFatherProduct(), std::move(names)});
    }
  }
}

void PrdContextsAt::MoveTo(const KIVIProduct_var& successor) const {
  if (successor->GetFatherProduct() != m_father) return;
  const KIVIProduct_var top = successor->GetReferenceProduct();
  for (const auto& [designed, index, father, names] : m_contexts) {
    KIVIProduct_var place = father ? successor->FindInstance(father) : top;
    for (const KIVUnicodeString& name : names) {
      place = KIVIProduct_var::Adopt(KIVPrdServices::PrdGetProductByName(place, name));
    }
    if (!place) continue;
    const PrdContextRepository context =
        PrdContextList(designed ? designed : place->GetReferenceProduct())[index];
    const KIVIProduct_var former = context ? context.Context() : place;
    if (!former || (!father && former != place)) (void)context.Swap(place);
  }
}
