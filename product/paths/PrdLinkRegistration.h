#pragma once

#include "platform/feature/KIVIConnector.h"
#include "product/publications/PrdPathPlaces.h"

/// Remembers at which virtual connector a link is registered, and with which path. So the link can
/// unregister without following its path. After an undo, the path may not lead there any more.
KIV_INTERFACE(KIVIPrdLinkRegistration, "")
class KIVIPrdLinkRegistration : public virtual KIVBaseUnknown {
 public:
  /// Call it before the link is added to the inverse links of `connector`. Unregisters the link
  /// from its former connector, unless connector and path are the same as before.
  virtual void MoveTo(const KIVIConnector_var& connector, const KIVUnicodeString& path) = 0;
  /// Registers a link whose path does not lead to its connector now: at the product that the path
  /// reaches, and at the one that it would reach if all components were active (`named`, from
  /// PrdReachOfNames).
  virtual void MoveTo(const PrdPathReach& reach, const PrdPathReach& named) = 0;
  virtual void Leave() = 0;
  /// Unregisters the link when its path has changed or the connector's product was removed.
  virtual void LeaveIfStale(const KIVUnicodeString& path) = 0;
};
