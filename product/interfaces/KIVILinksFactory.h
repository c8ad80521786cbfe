#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Reserved for applications; the module neither answers nor calls it.
KIV_INTERFACE(KIVILinksFactory, "{5666281A-EAC5-11D4-9F03-00508B675461}")
class KIVILinksFactory : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT Reserved0() = 0;
  virtual HRESULT Reserved1() = 0;
  virtual HRESULT Reserved2() = 0;
  virtual HRESULT Reserved3() = 0;
};
