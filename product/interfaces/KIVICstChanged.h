#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVIConnector;
class KIVNotification;

/// How a connector tells the objects that use it what has happened. `connector` may be null in
/// every operation. That a component was moved is told by KIVPrdMovedNotification alone.
KIV_INTERFACE(KIVICstChanged, "{54B063F4-C393-11D3-A942-006094EB304A}")
class KIVICstChanged : public virtual KIVBaseUnknown {
 public:
  virtual void OnGeometryChanged(KIVIConnector* connector, KIVNotification* notification) = 0;

  /// The connector was removed, or a name on the path to it. After a replacement, the connection
  /// may lead to another connector already: list its connectors again.
  virtual void OnConnectorRemoved(KIVIConnector* connector) = 0;

  /// `product`, on the way to the connector, has become flexible.
  virtual void OnSoftState(KIVIConnector* connector, KIVIProduct* product) = 0;

  /// `product`, on the way to the connector, has become rigid again.
  virtual void OnRigidState(KIVIConnector* connector, KIVIProduct* product) = 0;

  /// Read the connector again: anything about it may have changed.
  virtual void OnInit(KIVIConnector* connector) = 0;
};
