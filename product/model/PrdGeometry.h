#pragma once

// Paths through a structure and the positions along them.

#include "platform/math/KIVMathTransformation.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVPathElement)

/// A new path from the root down to the product; null for an empty handle.
KIVPathElement* MakePath(const KIVIProduct_var& product);

/// The positions along the path composed from its top; the identity for null.
KIVMathTransformation ComputeTransfo(KIVPathElement* path);

/// The topmost product that is in both paths, despite the function's name. Also answers the
/// transformation of each whole path. Empty when an argument is null.
KIVIProduct_var PrdComputeClosestCommonFather(KIVPathElement* firstPath, KIVPathElement* secondPath,
                                              KIVMathTransformation* first,
                                              KIVMathTransformation* second);

/// Makes the axes of the transformation orthonormal again. The first axis keeps its direction.
KIVMathTransformation PrdNormalizeMatrix(const KIVMathTransformation& transformation);
