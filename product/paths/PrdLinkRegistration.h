#pragma once

#include "platform/feature/KIVIConnector.h"
#include "product/publications/PrdPathBreaks.h"

/// Remembers the virtual connector among whose inverse links a virtual link is entered, and under
/// which path. So the link can leave without resolving anything: after an undo, or when it inherits
/// a new path, the text no longer tells where it was. It also leaves when it is removed or
/// unloaded.
KIV_INTERFACE(KIVIPrdLinkRegistration, "")
class KIVIPrdLinkRegistration : public virtual KIVBaseUnknown {
 public:
  /// Leaves the former connector first, unless connector and path are the same as before.
  virtual void MoveTo(const KIVIConnector_var& connector, const KIVUnicodeString& path) = 0;
  /// For a path that does not get as far as its connector; see PrdPathBreaks. `named` is its
  /// PrdReachOfNames.
  virtual void MoveTo(const PrdPathReach& reach, const PrdPathReach& named) = 0;
  virtual void Leave() = 0;
  /// Leaves when the link has another path by now, or the connector's product is gone.
  virtual void LeaveIfStale(const KIVUnicodeString& path) = 0;
};
