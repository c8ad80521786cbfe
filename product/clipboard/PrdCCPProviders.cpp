/*
 * Finds the providers registered on an object's document and passes clipboard and deletion steps
 * on to them. One template does the lookup for the three provider interfaces, and the wrappers
 * differ in how they combine the answers. Most steps go on after a provider fails and report
 * E_FAIL at the end, while a deletion stops at the first refusal. The boundary functions look only
 * at the answers and change the caller's list in place.
 */
#include "product/clipboard/PrdCCPProviders.h"

#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/clipboard/KIVFormat.h"
#include "platform/document/clipboard/KIVICCPProvider.h"
#include "platform/feature/KIVIProviders.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/clipboard/PrdCCPFeatures.h"
#include "product/interfaces/KIVIPrdCCPProvider.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdProviderInterfaces.h"
#include "product/model/KIVProvidersServices.h"
#include "product/model/PrdRoots.h"

namespace {

template <class Provider>
std::vector<KIV_var<Provider>> ProvidersOf(KIVDocument* document, const IID& iid) {
  std::vector<KIV_var<Provider>> providers;
  for (KIVBaseUnknown* const object : PrdProvidersOf(KIVIProviders_var(document), iid)) {
    // An object that does not support the interface converts to an empty handle and is skipped, so
    // callers can use each entry without a null test.
    if (KIV_var<Provider> provider{object}) providers.push_back(std::move(provider));
  }
  return providers;
}

}  // namespace

HRESULT ListCCPProviders(const KIVBaseUnknown* container,
                         std::vector<KIVICCPProvider_var>& providers) {
  if (!KIVIContainer_var(container)) return E_INVALIDARG;
  providers = ProvidersOf<KIVICCPProvider>(PrdDocumentOf(container), IID_KIVICCPProvider);
  return providers.empty() ? S_FALSE : S_OK;
}

HRESULT ExtendBoundaryByCCPProviders(const KIVBaseUnknown* container, PrdObjects& boundary,
                                     const PrdObjects* selection, const KIVFormat* format) {
  if (!format) return E_INVALIDARG;
  std::vector<KIVICCPProvider_var> providers;
  // S_FALSE also leaves here: without providers the boundary stays as it was.
  if (const HRESULT listed = ListCCPProviders(container, providers); listed != S_OK) return listed;

  // A separate list, because boundary grows inside the loop. Objects that a provider adds are
  // therefore not offered to the providers in turn. With boundary {A, B} and no selection, the
  // providers are asked about A and B only, even after C is appended.
  const PrdObjects objects =
      selection && !selection->IsEmpty() ? ObjectsToProducts(selection) : boundary;
  for (const KIVICCPProvider_var& provider : providers) {
    for (const KIVBaseUnknown_var& object : objects) {
      PrdObjects answer;
      if (object && provider->AddToBoundary(object, objects, answer, format) == 1) {
        // Appended without a check for duplicates here: an object that two providers answer is
        // appended twice.
        boundary.Append(answer);
      }
    }
  }
  return S_OK;
}

HRESULT RestrictBoundaryByCCPProviders(const KIVBaseUnknown* container, PrdObjects& boundary,
                                       const PrdObjects* selection, const KIVFormat* format) {
  if (!format) return E_INVALIDARG;
  std::vector<KIVICCPProvider_var> providers;
  if (const HRESULT listed = ListCCPProviders(container, providers); listed != S_OK) return listed;
  // Reached only when there are providers. A missing selection gives E_FAIL here, but S_FALSE on a
  // document without providers.
  if (!selection) return E_FAIL;

  const PrdObjects products = ObjectsToProducts(selection);
  for (const KIVICCPProvider_var& provider : providers) {
    for (const KIVBaseUnknown_var& product : products) {
      PrdObjects answer;
      // Each call gets the boundary as earlier answers have left it, so the order of the providers
      // can matter. An answer other than 1 removes nothing.
      if (provider->RemoveFromBoundary(product, boundary, answer, format) != 1) continue;
      for (const KIVBaseUnknown_var& withheld : answer) boundary.RemoveValue(withheld);
    }
  }
  return S_OK;
}

HRESULT AskDeleteProviders(const KIVBaseUnknown* object, bool& mayRemove) {
  // Set before the first check, so that the caller finds true even when E_INVALIDARG is returned.
  mayRemove = true;
  const KIVISpecObject_var feature(object);
  if (!feature) return E_INVALIDARG;
  const auto providers =
      ProvidersOf<KIVIPrdDeleteProvider>(PrdDocumentOf(feature), IID_KIVIPrdDeleteProvider);
  HRESULT result = providers.empty() ? S_FALSE : S_OK;
  for (const auto& provider : providers) {
    // Starts at 1 for each provider, so one that leaves the value alone gives its consent.
    unsigned char may = 1;
    // The result and mayRemove are independent. If the first provider fails without touching its
    // answer and the second refuses, the caller gets E_FAIL together with false.
    if (FAILED(provider->MayRemove(feature, may))) result = E_FAIL;
    mayRemove = may;  // who fails, as for an object that it does not know, forbids nothing
    if (!mayRemove) break;
  }
  return result;
}

PrdCopyDataProviders ListCopyDataProviders(KIVDocument* document) {
  return ProvidersOf<KIVIPrdCCPProvider>(document, IID_KIVIPrdCCPProvider);
}

// The result of the listing is dropped, so a caller cannot tell a failed listing from a product
// that has nothing below it.
PrdObjects PrdAllBelow(const KIVIProduct_var& product) {
  PrdObjects below, *list = &below;
  (void)KIVIPrdGhost_var(product)->ListAllChildren(/*includeInactive=*/1, "KIVIProduct", list);
  return below;
}

HRESULT ListCopyDataProviders(const KIVBaseUnknown* object, PrdCopyDataProviders& providers) {
  if (!KIVISpecObject_var(object)) return E_INVALIDARG;
  providers = ListCopyDataProviders(PrdDocumentOf(object));
  return providers.empty() ? S_FALSE : S_OK;
}

HRESULT SetCloneOnProviders(const KIVFormat* format, const KIVBaseUnknown* source,
                            const KIVBaseUnknown* clone, KIVIPrdCCPProvider::StepEnum step) {
  PrdCopyDataProviders providers;
  // For an object that is no feature the list stays empty, the loop does nothing and E_INVALIDARG
  // is returned unchanged.
  HRESULT result = ListCopyDataProviders(source, providers);
  for (const auto& provider : providers) {
    if (FAILED(provider->SetClone(format, source, clone, step))) result = E_FAIL;
  }
  return result;
}

HRESULT HasCopyRecordOnProviders(const KIVFormat* format, KIVBaseUnknown* object,
                                 KIVIPrdCCPProvider::StepEnum step) {
  if (!format) return E_INVALIDARG;
  PrdCopyDataProviders providers;
  const HRESULT result = ListCopyDataProviders(object, providers);
  // Both the answer and a failure of the call are dropped; the returned code tells only whether
  // providers were found.
  for (const auto& provider : providers) (void)provider->IsThereARecordForMe(format, object, step);
  return result;
}

HRESULT PasteApplicativeDataOnProviders(const KIVFormat* format, const KIVBaseUnknown* pasted,
                                        const KIVBaseUnknown* target) {
  PrdCopyDataProviders providers;
  HRESULT result = ListCopyDataProviders(pasted, providers);
  // Recognises the module's own provider by its class name, so this text must stay equal to the
  // name under which that class is known.
  const auto isOwn = [](const KIVIPrdCCPProvider_var& provider) {
    return provider->IsAKindOf("KIVPrdCCPLocalDataProvider");
  };
  for (const auto& provider : providers) {
    // A failure of the own provider does not show in the result; only failures in the second pass
    // turn it into E_FAIL.
    if (isOwn(provider)) (void)provider->PasteApplicativeData(format, pasted, target);
  }
  for (const auto& provider : providers) {
    if (!isOwn(provider) && FAILED(provider->PasteApplicativeData(format, pasted, target))) {
      result = E_FAIL;
    }
  }
  return result;
}
