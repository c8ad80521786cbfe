#pragma once

// The part last written to the auto-save log. While one is held, new reference products are made
// from it, so hold it by a PrdLoggedPart.

#include "platform/system/KIVBaseUnknown.h"

/// Logs the product and holds it in place of the former one. Anything else is ignored.
void PrdLogNewPartForAutoSave(KIVBaseUnknown* object);

/// With a reference; null when none is held.
KIVBaseUnknown* PrdGetLastLoggedPart();

void PrdReleaseLastLoggedPart();

/// Logs a new part, which may be empty, and holds it for a scope.
class PrdLoggedPart {
 public:
  explicit PrdLoggedPart(KIVBaseUnknown* part) { PrdLogNewPartForAutoSave(part); }
  ~PrdLoggedPart() { PrdReleaseLastLoggedPart(); }
  PrdLoggedPart(const PrdLoggedPart&) = delete;
  PrdLoggedPart& operator=(const PrdLoggedPart&) = delete;
};
