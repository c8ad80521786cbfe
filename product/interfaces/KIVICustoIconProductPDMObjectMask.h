#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets a document environment mark the icons of the objects it manages. Used when S_OK and not
/// empty.
KIV_INTERFACE(KIVICustoIconProductPDMObjectMask, "")
class KIVICustoIconProductPDMObjectMask : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetMask(KIVUnicodeString& pixmap) = 0;
};
