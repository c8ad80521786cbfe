#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Whether a product and its shape are shown in this session. This is not stored; KIVIPrdGhost has
/// the activation that is.
KIV_INTERFACE(KIVIPrdActivation, "")
class KIVIPrdActivation : public virtual KIVBaseUnknown {
 public:
  virtual unsigned char IsActive() = 0;

  /// Activates the product, and its fathers if they are inactive. E_FAIL when the product is active
  /// already.
  virtual HRESULT SetActive() = 0;

  /// Deactivates the product. E_FAIL when it is inactive already.
  virtual HRESULT SetInactive() = 0;

  /// The next four read and note whether the product's shape is activated. They do not change what
  /// is shown: KIVIProductInSession does. When the state is still unknown, ShapeActivated finds out
  /// which representations are active.
  virtual unsigned char ShapeActivated() = 0;
  virtual void SetShapeActivated() = 0;
  virtual void SetShapeInactivated() = 0;

  /// 1 activated, -1 deactivated, 0 not known yet.
  virtual int GetShapeActivated() = 0;
};
