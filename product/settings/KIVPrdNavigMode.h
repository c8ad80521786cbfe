#pragma once

#include "platform/exchange/KIVWBSServices.h"

/// The navigation mode of work breakdown structures.
class KIVPrdNavigMode {
 public:
  KIVWBSNavigMode GetWBSNavigModeService() { return KIVWBSServices::GetWBSNavigMode(); }
};
