#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets a document that closes drop the objects that its KIVIInitialPositionManager recorded.
KIV_INTERFACE(KIVInitialPositionManagerCalls, "")
class KIVInitialPositionManagerCalls : public virtual KIVBaseUnknown {
 public:
  virtual void Clear() = 0;
};
