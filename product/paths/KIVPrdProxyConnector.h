#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVIConnector;
class KIVIProxyObject;

KIV_DECLARE(KIVPrdProxyConnector)

/// A connector together with the proxy that stands in for its target while that is not loaded. It
/// answers KIVIConnector for the connector it wraps. Objects handed out carry a reference.
class KIVPrdProxyConnector : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdProxyConnector)

 public:
  /// E_POINTER when the connector or the proxy is null.
  static HRESULT CreateProxyConnector(KIVIConnector* connector, KIVIProxyObject* proxy,
                                      KIVPrdProxyConnector*& result);

  HRESULT GetConnector(KIVIConnector*& connector);
  HRESULT GetProxyObject(KIVIProxyObject*& proxy);
};
