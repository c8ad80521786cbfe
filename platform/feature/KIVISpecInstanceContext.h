#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by a feature that extends another one (KIVIExtendable).
KIV_INTERFACE(KIVISpecInstanceContext, "")
class KIVISpecInstanceContext : public virtual KIVBaseUnknown {
 public:
  /// A new feature of the same start-up in the container. Given a feature instead, that feature's
  /// extension of this start-up, made when missing. Empty on failure.
  virtual KIVBaseUnknown_var CreateExtensionIn(KIVBaseUnknown* container) = 0;
};
