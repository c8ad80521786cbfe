#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets a document environment put a mask on the icons of the objects that it manages. The mask is
/// drawn when GetMask returns S_OK and the name is not empty.
KIV_INTERFACE(KIVICustoIconProductPDMObjectMask, "")
class KIVICustoIconProductPDMObjectMask : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetMask(KIVUnicodeString& pixmap) = 0;
};
