#pragma once

#include "platform/document/KIVIDocEnvironment.h"

class KIVDocEnvManager {
 public:
  /// Borrowed. Null for every name but "File".
  static KIVIDocEnvironment* GetEnvironment(const char* name);
};
