#pragma once

#include <optional>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

struct PrdShapesOutcome {
  bool areUpToDate = true;
  std::optional<int> abort;  ///< The update of the reference ends at once, with this result.
};

/// Updates these shapes of a reference, and tells whoever shows them. With the setting "UpdDepth"
/// at 0, a shape stays out of date, and so does the reference.
PrdShapesOutcome PrdUpdateShapes(KIVListValKIVISpecObject_var shapes,
                                 const KIVIProduct_var& product, const KIVBaseUnknown_var& domain);
