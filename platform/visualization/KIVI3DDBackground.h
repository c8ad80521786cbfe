#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// A product that an application shows as a background.
KIV_INTERFACE(KIVI3DDBackground, "")
class KIVI3DDBackground : public virtual KIVBaseUnknown {
 public:
  /// The object in the background, borrowed. When null, a pick ends at the product itself.
  virtual KIVBaseUnknown* GetBackgroundObject() = 0;
};
