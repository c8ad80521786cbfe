#pragma once

// The part last written to the auto-save log. While one is held, new reference products are made
// from it: release it from a scope object, since the calls in between may throw.

#include "platform/system/KIVBaseUnknown.h"

/// Logs the product and holds it in place of the former one. Anything else is ignored.
void PrdLogNewPartForAutoSave(KIVBaseUnknown* object);

/// With a reference; null when none is held.
KIVBaseUnknown* PrdGetLastLoggedPart();

void PrdReleaseLastLoggedPart();
