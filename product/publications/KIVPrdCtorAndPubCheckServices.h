#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// A setting. With the value 1, a search for the publications of a connector stops at the first
/// product that publishes it.
class KIVPrdCtorAndPubCheckServices {
 public:
  static unsigned char GetCheckOnePub();
  static void SetCheckOnePub(unsigned char on);
};
