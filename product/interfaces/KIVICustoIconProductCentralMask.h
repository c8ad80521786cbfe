#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets an application put a mask on the middle of a product's icon. Answered by the product. The
/// mask is drawn when GetMask returns S_OK and the name is not empty.
KIV_INTERFACE(KIVICustoIconProductCentralMask, "")
class KIVICustoIconProductCentralMask : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetMask(KIVUnicodeString& pixmap) = 0;
};
