#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// With this switch at 1, the search for the publications of a connector stops at the nearest ones.
class KIVPrdCtorAndPubCheckServices {
 public:
  static unsigned char GetCheckOnePub();
  static void SetCheckOnePub(unsigned char on);
};
