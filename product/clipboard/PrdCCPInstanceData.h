#pragma once

// The rules by which a pasted component gets the name and the place of its source.

#include "platform/math/KIVMathTransformation.h"
#include "product/interfaces/KIVIProduct.h"

/// Up to and including the last "."; empty without one.
KIVUnicodeString PrdNamePrefix(const KIVUnicodeString& name);

/// "Bracket.7" gives "Bracket." and "Left bolt" gives "Left bolt.", each with the first number that
/// is free below the father. A product whose name begins so keeps it; with `allowsPlainName`, so
/// does one that got "Left bolt" itself.
void PrdNameAfter(const KIVUnicodeString& sourceName, const KIVIProduct_var& pasted,
                  const KIVIProduct_var& father, bool allowsPlainName);

/// Places a component of the target's reference so that the target shows it at that absolute
/// position. Does nothing when that would move a product of another document.
HRESULT PrdPlaceAt(const KIVMathTransformation& position, const KIVIProduct_var& pasted,
                   const KIVIProduct_var& target);
