#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Called when a document closes: its KIVIInitialPositionManager forgets the objects that it has
/// recorded.
KIV_INTERFACE(KIVInitialPositionManagerCalls, "")
class KIVInitialPositionManagerCalls : public virtual KIVBaseUnknown {
 public:
  virtual void Clear() = 0;
};
