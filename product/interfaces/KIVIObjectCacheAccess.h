#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The proxy by which a contextual input or a publication knows its target while that is not
/// loaded.
KIV_INTERFACE(KIVIObjectCacheAccess, "")
class KIVIObjectCacheAccess : public virtual KIVBaseUnknown {
 public:
  /// S_FALSE when the input or publication has no proxy.
  virtual HRESULT GetCachedObject(KIVBaseUnknown_var& proxy, int, int) = 0;
};
