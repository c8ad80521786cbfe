#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// An object of an application answers this when it needs to prepare itself before it is shown.
KIV_INTERFACE(KIVIPrdVisuPreInit, "")
class KIVIPrdVisuPreInit : public virtual KIVBaseUnknown {
 public:
  /// Called before the object is shown. `mode` is always 0.
  virtual void PreInit(int mode) = 0;
};
