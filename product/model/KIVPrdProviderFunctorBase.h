#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// What KIVProvidersServices does with each provider of an interface.
class KIVPrdProviderFunctorBase {
 public:
  explicit KIVPrdProviderFunctorBase(const IID& iid) : m_iid(iid) {}
  virtual ~KIVPrdProviderFunctorBase() = default;
  virtual HRESULT operator()(KIVBaseUnknown* provider) = 0;

  const IID& GetIID() const { return m_iid; }

 private:
  const IID m_iid;
};
