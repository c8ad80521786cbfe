#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The proxy by which a contextual input or a publication knows its target while that is not
/// loaded.
KIV_INTERFACE(KIVIObjectCacheAccess, "")
class KIVIObjectCacheAccess : public virtual KIVBaseUnknown {
 public:
  /// Answers the proxy; S_FALSE when the input or publication has none.
  virtual HRESULT GetCachedObject(KIVBaseUnknown_var& proxy, int, int) = 0;
};
