#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Whether a product, and its shape, are shown in this session. Nothing of it is stored;
/// KIVIPrdGhost has the activation that is.
KIV_INTERFACE(KIVIPrdActivation, "")
class KIVIPrdActivation : public virtual KIVBaseUnknown {
 public:
  virtual unsigned char IsActive() = 0;

  /// Activates inactive ancestors too. E_FAIL when the product is active already.
  virtual HRESULT SetActive() = 0;

  /// E_FAIL when it is inactive already.
  virtual HRESULT SetInactive() = 0;

  /// These four read and record the state only; KIVIProductInSession changes what is shown. The
  /// first one settles it, and what is active, unless that is known.
  virtual unsigned char ShapeActivated() = 0;
  virtual void SetShapeActivated() = 0;
  virtual void SetShapeInactivated() = 0;

  /// 1 activated, -1 deactivated, 0 not known yet.
  virtual int GetShapeActivated() = 0;
};
