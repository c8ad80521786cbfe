#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Tells the connections between coordinate systems from the others.
KIV_INTERFACE(KIVICSConnection, "")
class KIVICSConnection : public virtual KIVBaseUnknown {
 public:
  /// Whether KIVPrdCoordSystem::CreateConstraint has made the connection. Decided at the first
  /// call.
  virtual unsigned char IsCSConnection() = 0;
  virtual HRESULT SetCSConnection() = 0;
};
