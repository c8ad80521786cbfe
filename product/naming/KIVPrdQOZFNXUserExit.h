#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVPrdQOZFNXUserExit)

/// An empty component. A site can extend it with KIVICustomName, in order to split file paths in
/// its own way.
class KIVPrdQOZFNXUserExit : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdQOZFNXUserExit)
};
