#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The icon of a product that holds broken components.
KIV_INTERFACE(KIVIContainerOfBroken, "")
class KIVIContainerOfBroken : public virtual KIVBaseUnknown {
 public:
  virtual const char* GetIconName() = 0;
};
