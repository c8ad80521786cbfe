#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The time stamp that the geometry had when the virtual link was last updated.
KIV_INTERFACE(KIVIVirtualLinkUpdateStamps, "{6228AB18-F70B-47F6-821F-1678C873FD8C}")
class KIVIVirtualLinkUpdateStamps : public virtual KIVBaseUnknown {
 public:
  /// E_FAIL when the path of the link holds no time stamp.
  virtual HRESULT GetUpdateStamp(int& stamp) = 0;
};
