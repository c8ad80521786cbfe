#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Tells whether a KIVPrdProxyConnector has ever wrapped this connector. Never reset.
KIV_INTERFACE(KIVIPrdProxified, "{217B6EE1-455A-4165-B86F-D719218CCE63}")
class KIVIPrdProxified : public virtual KIVBaseUnknown {
 public:
  virtual void SetProxified() = 0;
  virtual unsigned char IsProxified() = 0;
};
