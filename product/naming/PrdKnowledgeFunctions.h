#pragma once

// Functions on products that formulas can call.

#include "platform/system/KIVBaseUnknown.h"

class KIVICkeParm;

/// Arguments: a product, and three reals that receive the translation of its absolute position. The
/// result is false, and they stay as they are, when it has none.
void EvaluateGetLocation(const KIVListValKIVBaseUnknown_var& arguments, KIVICkeParm* result,
                         KIVBaseUnknown* context);

/// Whether a product has a representation of the given name; loads the product for that.
void EvaluateHasARepresentation(const KIVListValKIVBaseUnknown_var& arguments, KIVICkeParm* result,
                                KIVBaseUnknown* context);
