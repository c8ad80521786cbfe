#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The proxy that a contextual input or a publication keeps of its target.
KIV_INTERFACE(KIVIObjectCacheAccess, "")
class KIVIObjectCacheAccess : public virtual KIVBaseUnknown {
 public:
  /// S_FALSE when there is none.
  virtual HRESULT GetCachedObject(KIVBaseUnknown_var& proxy, int, int) = 0;
};
