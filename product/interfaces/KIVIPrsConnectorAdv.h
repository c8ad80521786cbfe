#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVILinkableObject;

/// Controls how a connector watches its geometry.
KIV_INTERFACE(KIVIPrsConnectorAdv, "{3174FB45-6DD5-40C5-8B83-80059BAFE76F}")
class KIVIPrsConnectorAdv : public virtual KIVBaseUnknown {
 public:
  /// A frozen connector neither starts nor stops to watch its geometry.
  virtual void SetFrozen(unsigned char frozen) = 0;
  virtual unsigned char IsFrozen() = 0;

  virtual unsigned char IsWatchful() = 0;

  /// Starts or stops watching `pointed`; null stands for the connector's own target. E_FAIL when it
  /// is frozen.
  virtual HRESULT WatchGeometry(KIVILinkableObject* pointed, unsigned char watch) = 0;

  /// Tells all users that the geometry has changed.
  virtual void SendCBWarning() = 0;
};
