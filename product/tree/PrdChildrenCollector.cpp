/*
 * Asks navigate providers for the children of one object and gathers the usable ones in a single
 * list. AskRegistry passes the collector to a loop over the registry, the loop calls it with a
 * provider, and TakeChildren then hands over the result. What a provider gives first lands in a
 * temporary list, whose references are released once the collector holds its own.
 */
#include "product/tree/PrdChildrenCollector.h"

#include "platform/document/KIVNoLoadScope.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/tree/KIVINavigateObject.h"
#include "platform/tree/KIVINavigateProvider.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdLists.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

bool IsHiddenByUser(const KIVBaseUnknown& provider) {
  if (!KIVPrdDevelFlags::OrderingTree()) return false;
  // The preset counts as visible, so a provider stays shown when the call leaves the state
  // unchanged; 0 or less hides it.
  int state = 1;
  KIVPrdSettings::GetActivationState(provider.GetImpl()->IsA(), state);
  return state < 1;
}

/// The list of children that a provider fills or replaces. Its end releases the children, also when
/// the provider throws.
struct ProvidedChildren {
  ProvidedChildren() = default;
  // A copy would release the same children a second time.
  ProvidedChildren(const ProvidedChildren&) = delete;
  ~ProvidedChildren() {
    for (KIVBaseUnknown* const child : TakeList(list)) {
      if (child) child->Release();
    }
  }

  KIVListPtrKIVBaseUnknown* list = new KIVListPtrKIVBaseUnknown;
};

}  // namespace

PrdChildrenCollector::PrdChildrenCollector(KIVBaseUnknown* object)
    : KIVPrdProviderFunctorBase(IID_KIVINavigateProvider), m_object(object) {}

HRESULT PrdChildrenCollector::operator()(KIVBaseUnknown* provider) {
  if (!provider) return S_FALSE;
  const KIVINavigateProvider_var source(provider);
  if (!source || IsHiddenByUser(*provider)) return S_OK;

  const KIVNoLoadScope noLoad;
  PrdAskProvider([&] {
    ProvidedChildren provided;
    (void)source->GetChildren(m_object, &provided.list);
    // The provider gets the address of the pointer and may have set it to null.
    if (!provided.list) return;
    for (KIVBaseUnknown* const child : *provided.list) {
      if (child && child->Answers<KIVINavigateObject>()) m_children.Append(child->GetImpl());
    }
  });
  return S_OK;
}

void PrdChildrenCollector::AskRegistry(Order order) {
  KIVIProviders_var registry;
  if (FAILED(KIVProvidersServices::GetProvidersFromFeature(m_object, registry.Out()))) return;
  (void)(order == kReversed ? KIVProvidersServices::ReverseLoop(registry, *this)
                            : KIVProvidersServices::ForEachProvider(registry, *this));
}

KIVListValKIVBaseUnknown_var* PrdChildrenCollector::TakeChildren() {
  // The exchange leaves an empty list behind, so a second call without new children returns null.
  return NewListOrNull(std::exchange(m_children, {}));
}

void PrdProvideChild(KIVBaseUnknown_var child, KIVListPtrKIVBaseUnknown** list) {
  if (!child || !list) return;
  if (!*list) *list = new KIVListPtrKIVBaseUnknown;
  (*list)->Append(child.Detach());
}
