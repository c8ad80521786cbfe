#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Draws the shapes and representations of a document again after its undo and redo, which change
/// triangles and links without a notification. Answered by every document; private to this library.
KIV_INTERFACE(KIVShapeFollower, "")
class KIVShapeFollower : public virtual KIVBaseUnknown {
 public:
  /// From now on, draws the shapes and representations again after each undo and redo. A second
  /// call changes nothing.
  virtual void FollowUndo() = 0;
};
