#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Marks a feature that is updated ahead of the others.
/// Left to the features of other applications: none of ours answers it.
KIV_INTERFACE(KIVIEarlySpec, "")
class KIVIEarlySpec : public virtual KIVBaseUnknown {};
