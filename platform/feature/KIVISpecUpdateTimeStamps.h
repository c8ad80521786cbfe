#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Marks a feature whose update compares the time stamps of what the feature depends on: a
/// contextual input.
KIV_INTERFACE(KIVISpecUpdateTimeStamps, "")
class KIVISpecUpdateTimeStamps : public virtual KIVBaseUnknown {};
