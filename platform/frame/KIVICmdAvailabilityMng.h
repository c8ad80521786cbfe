#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Which commands the menus offer for an object.
KIV_INTERFACE(KIVICmdAvailabilityMng, "")
class KIVICmdAvailabilityMng : public virtual KIVBaseUnknown {
 public:
  /// 1 or 0.
  virtual int IsAvailable(KIVBaseUnknown* context, const char* commandName) = 0;
};
