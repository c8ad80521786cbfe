#pragma once

// Functions on products that formulas can call.

#include "platform/system/KIVBaseUnknown.h"

class KIVICkeParm;

/// Where a product is stored.
void EvaluateGetLocation(const KIVListValKIVBaseUnknown_var& arguments, KIVICkeParm* result,
                         KIVBaseUnknown* context);

/// Whether a product has a representation of the given name; loads the product for that.
void EvaluateHasARepresentation(const KIVListValKIVBaseUnknown_var& arguments, KIVICkeParm* result,
                                KIVBaseUnknown* context);
