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
  /// Calls the functor for each provider of its interface, in the order of the registry. Answers
  /// the last result that was not S_OK; E_POINTER for a null registry.
  static HRESULT ForEachProvider(KIVIProviders* registry, KIVPrdProviderFunctorBase& functor);

  /// The same from the last to the first.
  static HRESULT ReverseLoop(KIVIProviders* registry, KIVPrdProviderFunctorBase& functor);

  /// The registry of the object's document, with a reference; E_FAIL when it has no document.
  static HRESULT GetProvidersFromFeature(KIVBaseUnknown* object, KIVIProviders*& registry);
};

/// The providers of an interface, in the order of the registry, which may be null. Each is held:
/// one that is asked may withdraw the others.
KIVSlabVector<KIVPin<KIVBaseUnknown>> PrdProvidersOf(KIVIProviders* registry, const IID& iid);

/// Asks a provider for its part of a node or a 3D view. One that raises an error is logged and adds
/// nothing more: both are drawn at the end of a command, which must not fail for it.
void PrdAskProvider(const std::function<void()>& ask);
