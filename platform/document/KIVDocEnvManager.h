#pragma once

#include "platform/document/KIVIDocEnvironment.h"

class KIVDocEnvManager {
 public:
  /// The environment of that name, borrowed. There is only "File": null for any other name.
  static KIVIDocEnvironment* GetEnvironment(const char* name);
};
