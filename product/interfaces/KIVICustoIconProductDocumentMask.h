#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets a document environment mark the icons of its documents. Used when S_OK and not empty.
KIV_INTERFACE(KIVICustoIconProductDocumentMask, "")
class KIVICustoIconProductDocumentMask : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetMask(KIVUnicodeString& pixmap) = 0;
};
