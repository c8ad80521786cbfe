#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Names the event that a feature raises when it changes.
/// Left to the features of other applications: none of ours answers it.
KIV_INTERFACE(KIVISpecEvents, "")
class KIVISpecEvents : public virtual KIVBaseUnknown {
 public:
  virtual const char* GetEventName() = 0;
};
