#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Which commands the menus offer for an object.
KIV_INTERFACE(KIVICmdAvailabilityMng, "")
class KIVICmdAvailabilityMng : public virtual KIVBaseUnknown {
 public:
  /// 1 when the menus offer the command for `context`, else 0.
  virtual int IsAvailable(KIVBaseUnknown* context, const char* commandName) = 0;
};
