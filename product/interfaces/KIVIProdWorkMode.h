#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The short form of KIVIPrdWorkMode, on every product.
KIV_INTERFACE(KIVIProdWorkMode, "")
class KIVIProdWorkMode : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT ChangeWorkMode(KIVUnicodeString mode) = 0;
  virtual HRESULT CurrentWorkMode(KIVUnicodeString& mode) = 0;
};
