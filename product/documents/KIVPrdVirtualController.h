#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVAsmGraphAnd3DWindow;

KIV_DECLARE(KIVPrdVirtualController)

/// Base of the controllers that an application attaches to a product window.
class KIVPrdVirtualController : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdVirtualController)

 public:
  explicit KIVPrdVirtualController(KIVAsmGraphAnd3DWindow* window) : m_window(window) {}
  KIVPrdVirtualController(const KIVPrdVirtualController&) = default;

  /// A new controller for a copy of the window; the default answers null.
  virtual KIVPrdVirtualController* DuplicateFor(KIVAsmGraphAnd3DWindow* /*window*/) {
    return nullptr;
  }

  /// Called before the window releases all its controllers; the default does nothing.
  virtual void BeforeRelease() {}

 protected:
  KIVAsmGraphAnd3DWindow* GetWindow() const { return m_window; }

 private:
  KIVAsmGraphAnd3DWindow* const m_window;
};
