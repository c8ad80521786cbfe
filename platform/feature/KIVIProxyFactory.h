#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVIProxyObject)

/// Answered by objects that other documents can hold through a proxy: geometry, stored parameters,
/// contextual inputs.
KIV_INTERFACE(KIVIProxyFactory, "")
class KIVIProxyFactory : public virtual KIVBaseUnknown {
 public:
  /// Answers E_NOTIMPL.
  virtual HRESULT Reserved() = 0;
  /// The proxy of this object in the container, with a reference. S_OK: made by this call.
  /// S_FALSE: it was there.
  virtual HRESULT CreateProxy(const KIVIContainer_var& container, KIVIProxyObject*& proxy) = 0;
};
