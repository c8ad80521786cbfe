#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by objects that store a path into the assembly: product links, connections, connector
/// families, inputs and publications.
KIV_INTERFACE(KIVPathKeeperCalls, "")
class KIVPathKeeperCalls : public virtual KIVBaseUnknown {
 public:
  /// Registers the object with the target of its path or, while a name on the path leads nowhere,
  /// at the last product before that name. Loads only what the caller allows.
  virtual void FollowPath() = 0;

  /// Unregisters the object, before an undo changes its path. Needed by objects that find the place
  /// where they are registered only through their path. Not undoable.
  virtual void LeavePlaces() {}
};
