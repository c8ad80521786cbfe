#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Tells the connections between coordinate systems from the others.
KIV_INTERFACE(KIVICSConnection, "")
class KIVICSConnection : public virtual KIVBaseUnknown {
 public:
  /// Decided at the first call: true when that comes during KIVPrdCoordSystem::CreateConstraint.
  virtual unsigned char IsCSConnection() = 0;
  virtual HRESULT SetCSConnection() = 0;
};
