#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Marks a feature whose update goes by the stamps of what it depends on: a contextual input.
KIV_INTERFACE(KIVISpecUpdateTimeStamps, "")
class KIVISpecUpdateTimeStamps : public virtual KIVBaseUnknown {};
