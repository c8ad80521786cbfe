#pragma once

#include "platform/feature/KIVIProxyFactory.h"

/// Makes plain proxies (KIVSpecProxy) of the object that it extends, which must be linkable. To let
/// the objects of a late type be held through proxies, derive an extension from it and tie that to
/// KIVIProxyFactory.
class KIVSpecProxyFactory : public KIVIProxyFactory {
 public:
  HRESULT Reserved() override;
  HRESULT CreateProxy(const KIVIContainer_var& container, KIVIProxyObject*& proxy) override;

 protected:
  /// The name that the feature of a proxy gets.
  virtual const char* ProxyName() const { return "Proxy"; }
};
