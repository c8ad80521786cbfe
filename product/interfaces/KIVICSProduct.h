#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The coordinate systems of an assembly. Answered by an application's class derived from
/// KIVPrdCoordSystem.
KIV_INTERFACE(KIVICSProduct, "")
class KIVICSProduct : public virtual KIVBaseUnknown {
 public:
  /// Places the slaves onto their masters (KIVIPSCoordinateSystem). Called on the root product
  /// after a coordinate system was inserted.
  virtual HRESULT Update() = 0;

  virtual HRESULT SetStatus(int status) = 0;
};
