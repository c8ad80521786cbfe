#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// What the session remembers of a component that can be switched off: whether it is shown, and the
/// last answers of KIVIPrdGhost. Nothing of this is stored.
KIV_INTERFACE(KIVIPrdGhostInSession, "{3B524418-75D3-11D5-A3D0-00D0B7668DB6}")
class KIVIPrdGhostInSession : public virtual KIVBaseUnknown {
 public:
  /// Shows or hides the component in every viewer.
  virtual void Visualize(unsigned char added) = 0;

  /// Sets the cached answer of KIVIPrdGhost::IsActiveInStructure.
  virtual void SetActivatedInSession(int value, unsigned char recursive) = 0;

  /// Sets the cached answer of KIVIPrdGhost::IsActive.
  virtual void SetStateCache(int value) = 0;

  /// Call it after SetActivatedInSession has marked everything below this component as active.
  /// Marks the components there that are switched off, and all below them, as inactive again.
  virtual void PropagateInactivation() = 0;
};
