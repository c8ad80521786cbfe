#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The stamp of the geometry that a virtual link last saw.
KIV_INTERFACE(KIVIVirtualLinkUpdateStamps, "{6228AB18-F70B-47F6-821F-1678C873FD8C}")
class KIVIVirtualLinkUpdateStamps : public virtual KIVBaseUnknown {
 public:
  /// E_FAIL when the path holds none.
  virtual HRESULT GetUpdateStamp(int& stamp) = 0;
};
