/*
 * Finds the providers of an interface in a document's registry and calls a functor for them. Both
 * public loops go through Visit, which takes its list from PrdProvidersOf, so a change to the
 * registry during the walk does not disturb it.
 */
#include "product/model/KIVProvidersServices.h"

#include <algorithm>

#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/system/KIVLog.h"
#include "product/model/KIVPrdProviderFunctorBase.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"

namespace {

HRESULT Visit(KIVIProviders* registry, KIVPrdProviderFunctorBase& functor, bool backwards) {
  if (!registry) return E_POINTER;
  auto providers = PrdProvidersOf(registry, functor.GetIID());
  // The local copy is reversed, so the registry keeps its order.
  if (backwards) std::reverse(providers.begin(), providers.end());

  HRESULT result = S_OK;
  for (KIVBaseUnknown* const provider : providers) {
    // A failure does not stop the walk, and a later answer replaces an earlier one. E_FAIL, S_OK,
    // S_FALSE gives S_FALSE.
    if (const HRESULT answer = functor(provider); answer != S_OK) result = answer;
  }
  return result;
}

}  // namespace

HRESULT KIVProvidersServices::ForEachProvider(KIVIProviders* registry,
                                              KIVPrdProviderFunctorBase& functor) {
  return Visit(registry, functor, false);
}

HRESULT KIVProvidersServices::ReverseLoop(KIVIProviders* registry,
                                          KIVPrdProviderFunctorBase& functor) {
  return Visit(registry, functor, true);
}

HRESULT KIVProvidersServices::GetProvidersFromFeature(KIVBaseUnknown* object,
                                                      KIVIProviders*& registry) {
  // Detach passes the reference on to the caller, who must release it. The old value of `registry`
  // is overwritten without a release.
  registry = KIVIProviders_var(PrdDocumentOf(object)).Detach();
  return registry ? S_OK : E_FAIL;
}

KIVSlabVector<KIVPin<KIVBaseUnknown>> PrdProvidersOf(KIVIProviders* registry, const IID& iid) {
  KIVListPtrKIVBaseUnknown* list = nullptr;
  // The result can be ignored, because a list that stays null gives an empty answer.
  if (registry) (void)registry->ListProviders(iid, list);
  const auto listed = TakeList(list);
  // Pins are built from the handles before `listed` goes away, so the providers stay alive without
  // a gap.
  return {listed.begin(), listed.end()};
}

void PrdAskProvider(const std::function<void()>& ask) { KIVAttempt("A provider", ask); }
