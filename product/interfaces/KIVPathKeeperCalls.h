#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by whatever keeps a path into the assembly: product links, connections, connector
/// families, inputs and publications.
KIV_INTERFACE(KIVPathKeeperCalls, "")
class KIVPathKeeperCalls : public virtual KIVBaseUnknown {
 public:
  /// Registers with what the path leads to now, or stands where it breaks off. Loads nothing that
  /// the caller does not allow.
  virtual void FollowPath() = 0;

  /// Before an undo changes where the path leads, for those of which only the path tells where they
  /// stand. Not undoable.
  virtual void LeavePlaces() {}
};
