#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Activates or deactivates a component when its activation parameter is edited.
class KIVPrdGhostCBManager {
 public:
  /// Only components that lie directly under a reference are watched. Takes no memory.
  static void AddGhostCB(KIVIProduct* product);
  static void RemoveGhostCB(KIVIProduct* product);
};
