#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// An object that can be deleted from the model, also while others hold handles of it.
KIV_INTERFACE(LifeCycleObject, "")
class LifeCycleObject : public virtual KIVBaseUnknown {
 public:
  /// Mode 0 deletes the object from the model. Any other mode only ends it in this session, because
  /// its document closes or is unloaded; what is stored stays. Overrides call their base last.
  virtual void remove(int mode) = 0;
};
