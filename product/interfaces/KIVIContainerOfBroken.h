#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Names the icon of a product with components that are broken: their documents are missing.
KIV_INTERFACE(KIVIContainerOfBroken, "")
class KIVIContainerOfBroken : public virtual KIVBaseUnknown {
 public:
  virtual const char* GetIconName() = 0;
};
