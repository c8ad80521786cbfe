#pragma once

// The part that was written to the auto-save log last. Until it is released, all new reference
// products are made from it, and not from the catalog. So log a part by a PrdLoggedPart, which
// releases it.

#include "platform/system/KIVBaseUnknown.h"

/// Writes a new product to the auto-save log. Until PrdReleaseLastLoggedPart or the next call, new
/// reference products are made from this one. Ignores an object that is no product.
void PrdLogNewPartForAutoSave(KIVBaseUnknown* object);

/// The logged part from which new reference products are made now. The caller releases it; null
/// when they are made from the catalog.
KIVBaseUnknown* PrdGetLastLoggedPart();

void PrdReleaseLastLoggedPart();

/// Writes a new part to the auto-save log. New reference products are made from it as long as this
/// object lives. `part` may be empty: nothing is logged then.
class PrdLoggedPart {
 public:
  explicit PrdLoggedPart(KIVBaseUnknown* part) { PrdLogNewPartForAutoSave(part); }
  ~PrdLoggedPart() { PrdReleaseLastLoggedPart(); }
  PrdLoggedPart(const PrdLoggedPart&) = delete;
  PrdLoggedPart& operator=(const PrdLoggedPart&) = delete;
};
