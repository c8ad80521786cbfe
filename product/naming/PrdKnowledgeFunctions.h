#pragma once

// Functions on products that formulas can call.

#include "platform/system/KIVBaseUnknown.h"

class KIVICkeParm;

/// Writes the translation of a product's absolute position into three real parameters. The
/// arguments are the product and these parameters. When the product has no position, the result is
/// false and the parameters stay as they are.
void EvaluateGetLocation(const KIVListValKIVBaseUnknown_var& arguments, KIVICkeParm* result,
                         KIVBaseUnknown* context);

/// Whether a product has a representation of the given name; loads the product for that.
void EvaluateHasARepresentation(const KIVListValKIVBaseUnknown_var& arguments, KIVICkeParm* result,
                                KIVBaseUnknown* context);
