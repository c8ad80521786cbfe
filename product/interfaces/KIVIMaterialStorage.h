#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIContainer)

/// Leads from a container to the materials of its document.
KIV_INTERFACE(KIVIMaterialStorage, "{686D2274-56E7-11D2-8AC3-006094B9AF0C}")
class KIVIMaterialStorage : public virtual KIVBaseUnknown {
 public:
  /// The container that holds the materials. Empty when this container has no document.
  virtual KIVIContainer_var GetMaterialContainer() = 0;
};
