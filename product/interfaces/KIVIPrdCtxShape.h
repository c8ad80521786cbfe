#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by applications on shapes that were designed in context.
KIV_INTERFACE(KIVIPrdCtxShape, "")
class KIVIPrdCtxShape : public virtual KIVBaseUnknown {
 public:
  /// Removes the data that the shape stores for one context.
  virtual HRESULT CleanContext(int index) = 0;
};
