#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrdQOZFNXUserExit)

/// An empty component that a site extends with KIVICustomName to split file paths its own way.
class KIVPrdQOZFNXUserExit : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdQOZFNXUserExit)
};
