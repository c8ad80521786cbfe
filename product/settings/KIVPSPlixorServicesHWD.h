#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// In mode 1 the graphic properties of a product are not handed down to its components.
class KIVPSPlixorServicesHWD {
 public:
  static int GetNonRecursiveHWDMode();
  static void SetNonRecursiveHWDMode(int mode);
};
