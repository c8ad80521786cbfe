#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// What the module's own subsystems ask of a contextual input.
KIV_INTERFACE(KIVPrdCtxInputCalls, "")
class KIVPrdCtxInputCalls : public virtual KIVBaseUnknown {
 public:
  /// The products on the input's path whose change puts the input out of date (`modifiers`), and
  /// the object at which the path ends (`relay`).
  virtual void GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& relay,
                            int& index) = 0;
};
