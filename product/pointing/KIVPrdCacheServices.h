#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVIConnector;

/// Access to the target that a connector keeps in its cache.
class KIVPrdCacheServices {
 public:
  /// Makes the connector look its target up again. Null is ignored; the other arguments change
  /// nothing.
  static void ResetTechnoCacheFromApplication(KIVIConnector* connector, unsigned char flag,
                                              KIVUnicodeString application);
};
