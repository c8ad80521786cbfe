#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The activation of a component as this session knows it: whether it is shown, and the remembered
/// state. Nothing of this is stored.
KIV_INTERFACE(KIVIPrdGhostInSession, "{3B524418-75D3-11D5-A3D0-00D0B7668DB6}")
class KIVIPrdGhostInSession : public virtual KIVBaseUnknown {
 public:
  /// Shows or hides the component in every viewer.
  virtual void Visualize(unsigned char added) = 0;

  /// Sets the cached answer of KIVIPrdGhost::IsActiveInStructure.
  virtual void SetActivatedInSession(int value, unsigned char recursive) = 0;

  /// Sets the cached answer of KIVIPrdGhost::IsActive.
  virtual void SetStateCache(int value) = 0;

  /// Call it after an activation. Marks everything below an inactive component as inactive again.
  virtual void PropagateInactivation() = 0;
};
