#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// What the update of a product offers to the rest of the module.
KIV_INTERFACE(KIVAsmPartUpdtCalls, "")
class KIVAsmPartUpdtCalls : public virtual KIVBaseUnknown {
 public:
  /// An instance that follows its reference is out of date whenever the reference is.
  virtual void SetFollowingItsRef(bool follow) = 0;

  /// Finds again what an instance depends on, after it became rigid or flexible or got another
  /// reference.
  virtual void ReinitModelForIsUpToDate() = 0;
};
