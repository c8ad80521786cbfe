#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Marks objects that can be edited in place, as products can.
KIV_INTERFACE(KIVIUIActivate, "")
class KIVIUIActivate : public virtual KIVBaseUnknown {};
