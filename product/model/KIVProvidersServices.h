#pragma once

#include <functional>
#include <vector>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVPin.h"

class KIVIProviders;
class KIVPrdProviderFunctorBase;

/// Walks the providers of a registry.
class KIVProvidersServices {
 public:
  /// Calls the functor for each provider of its interface, in the order of the registry. Returns
  /// the last result other than S_OK, or S_OK. E_POINTER for a null registry.
  static HRESULT ForEachProvider(KIVIProviders* registry, KIVPrdProviderFunctorBase& functor);

  /// Does the same as ForEachProvider, from the last provider to the first.
  static HRESULT ReverseLoop(KIVIProviders* registry, KIVPrdProviderFunctorBase& functor);

  /// The registry of the object's document, with a reference; E_FAIL when it has no document.
  static HRESULT GetProvidersFromFeature(KIVBaseUnknown* object, KIVIProviders*& registry);
};

/// The providers of an interface, in the order of the registry, which may be null. The answer keeps
/// them alive: a provider that is called can remove others from the registry.
KIVSlabVector<KIVPin<KIVBaseUnknown>> PrdProvidersOf(KIVIProviders* registry, const IID& iid);

/// Runs `ask`, which calls a provider for a tree node or a 3D view. When the provider throws, the
/// error is logged and the rest is still drawn. Trees and views are drawn at the end of a command,
/// which must not fail because of a provider.
void PrdAskProvider(const std::function<void()>& ask);
