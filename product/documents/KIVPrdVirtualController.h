#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVAsmGraphAnd3DWindow;

KIV_DECLARE(KIVPrdVirtualController)

/// Base of the controllers that an application attaches to a product window.
class KIVPrdVirtualController : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdVirtualController)

 public:
  explicit KIVPrdVirtualController(KIVAsmGraphAnd3DWindow* window);
  KIVPrdVirtualController(const KIVPrdVirtualController&);

  /// A new controller for a copy of the window; the default answers null.
  virtual KIVPrdVirtualController* DuplicateFor(KIVAsmGraphAnd3DWindow* window);

  /// Called when the window lets all its controllers go; the default does nothing.
  virtual void BeforeRelease();
};
