#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by applications' objects that prepare themselves before they are shown.
KIV_INTERFACE(KIVIPrdVisuPreInit, "")
class KIVIPrdVisuPreInit : public virtual KIVBaseUnknown {
 public:
  /// Called with 0.
  virtual void PreInit(int mode) = 0;
};
