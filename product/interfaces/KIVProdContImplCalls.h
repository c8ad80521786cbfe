#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// What a product container offers to the rest of the module: the list of its products that still
/// wait for their reference.
KIV_INTERFACE(KIVProdContImplCalls, "")
class KIVProdContImplCalls : public virtual KIVBaseUnknown {
 public:
  virtual void AppendToProductKOList(const KIVBaseUnknown_var& product) = 0;
  virtual void GetProductKOList(KIVListValKIVBaseUnknown_var& products) = 0;
  virtual void SetProductKOList(const KIVListValKIVBaseUnknown_var& products) = 0;
};
