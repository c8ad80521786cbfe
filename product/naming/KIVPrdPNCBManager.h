#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Renames a product when its part-number parameter is edited.
class KIVPrdPNCBManager {
 public:
  /// Starts watching; done for every product that is made or loaded.
  static void AddCB(KIVIProduct* product);
  static void RemoveCB(KIVIProduct* product);
};
