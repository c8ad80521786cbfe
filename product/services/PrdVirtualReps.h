#pragma once

// The session's table of virtual representations: at most one for each product.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIPrdRepresentation)

/// Empty when the product has none.
KIVIPrdRepresentation_var PrdGetVirtualRep(const KIVIProduct_var& product);

/// A product that has one keeps it.
void PrdSetVirtualRep(const KIVIProduct_var& product,
                      const KIVIPrdRepresentation_var& representation);

/// Whether there was one.
bool PrdForgetVirtualRep(const KIVBaseUnknown* product);
