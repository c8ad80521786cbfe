#pragma once

// The part that was written to the auto-save log last. As long as it is held, new reference
// products are made from it. So hold it by a PrdLoggedPart.

#include "platform/system/KIVBaseUnknown.h"

/// Writes a new product to the auto-save log. Holds it in place of the former one, so that new
/// reference products are made from it. Ignores an object that is no product.
void PrdLogNewPartForAutoSave(KIVBaseUnknown* object);

/// The part that is held now, with a reference; null when none is.
KIVBaseUnknown* PrdGetLastLoggedPart();

void PrdReleaseLastLoggedPart();

/// Logs a new part, which may be empty. The part is held as long as this object lives.
class PrdLoggedPart {
 public:
  explicit PrdLoggedPart(KIVBaseUnknown* part) { PrdLogNewPartForAutoSave(part); }
  ~PrdLoggedPart() { PrdReleaseLastLoggedPart(); }
  PrdLoggedPart(const PrdLoggedPart&) = delete;
  PrdLoggedPart& operator=(const PrdLoggedPart&) = delete;
};
