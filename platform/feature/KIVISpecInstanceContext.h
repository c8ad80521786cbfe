#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by a feature that extends another one (KIVIExtendable).
KIV_INTERFACE(KIVISpecInstanceContext, "")
class KIVISpecInstanceContext : public virtual KIVBaseUnknown {
 public:
  /// Given a container: a new feature in it, made from the start-up of this extension. Given a
  /// feature: the extension from that start-up which the feature has, made when missing. Empty on
  /// failure.
  virtual KIVBaseUnknown_var CreateExtensionIn(KIVBaseUnknown* container) = 0;
};
