#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// An object that can be deleted from the model, also while others hold handles of it.
KIV_INTERFACE(LifeCycleObject, "")
class LifeCycleObject : public virtual KIVBaseUnknown {
 public:
  /// Mode 0 deletes the object. Any other mode says that its document closes or unloads, and
  /// nothing stored changes. Overrides call their base last.
  virtual void remove(int mode) = 0;
};
