#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets a document environment put a mask on the icons of its documents. The mask is drawn when
/// GetMask returns S_OK and the name is not empty.
KIV_INTERFACE(KIVICustoIconProductDocumentMask, "")
class KIVICustoIconProductDocumentMask : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetMask(KIVUnicodeString& pixmap) = 0;
};
