#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Keeps what is drawn of a document's shapes and representations in step with its undo and redo,
/// which change triangles and links without a notification. Answered by every document; private to
/// this library.
KIV_INTERFACE(KIVShapeFollower, "")
class KIVShapeFollower : public virtual KIVBaseUnknown {
 public:
  /// From now on; a second call changes nothing.
  virtual void FollowUndo() = 0;
};
