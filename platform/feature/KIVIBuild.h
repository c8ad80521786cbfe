#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// A feature's own computation, which its update runs when the feature is out of date.
KIV_INTERFACE(KIVIBuild, "")
class KIVIBuild : public virtual KIVBaseUnknown {
 public:
  /// Computes the feature. 0 when done. May throw.
  virtual int Build() = 0;
};
