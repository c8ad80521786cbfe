#pragma once

// The rules by which a pasted component gets the name and the place of its source.

#include "platform/math/KIVMathTransformation.h"
#include "product/interfaces/KIVIProduct.h"

/// The name up to and including its last "."; empty when it has none.
KIVUnicodeString PrdNamePrefix(const KIVUnicodeString& name);

/// Names a pasted product after its source: "Bracket.7" gives "Bracket.", "Left bolt" gives "Left
/// bolt.", each with the first number that is free below the father. A product whose name already
/// begins like this keeps its name. With `allowsPlainName`, a product called just "Left bolt" keeps
/// its name too.
void PrdNameAfter(const KIVUnicodeString& sourceName, const KIVIProduct_var& pasted,
                  const KIVIProduct_var& father, bool allowsPlainName);

/// Places a component of the target's reference so that the target shows it at this absolute
/// position. Does nothing when a product of another document would have to move.
HRESULT PrdPlaceAt(const KIVMathTransformation& position, const KIVIProduct_var& pasted,
                   const KIVIProduct_var& target);
