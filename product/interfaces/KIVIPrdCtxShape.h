#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by applications on shapes that were designed in context.
KIV_INTERFACE(KIVIPrdCtxShape, "")
class KIVIPrdCtxShape : public virtual KIVBaseUnknown {
 public:
  /// Drops what the shape keeps of one context.
  virtual HRESULT CleanContext(int index) = 0;
};
