#pragma once

// Ways to make components and roots beyond those of KIVIProduct.

#include "platform/feature/KIVISpecAttrKey.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// What belongs to the part rather than to its place: its geometry, what was joined to that, and
/// being a context. For KIVSpecSuccession; connections look for the same geometry on the successor,
/// and PrdContextsAt decides whether that is the context.
KIVListValKIVISpecAttrKey_var PrdKeysOfThePart();

/// Places an instance that has no father yet, and announces it. With `makeLink`, links the two
/// documents.
HRESULT AddComponentFromInstance(const KIVIProduct_var& father, const KIVIProduct_var& instance,
                                 int makeLink);

/// A new part document as a component; empty on failure. `partNumber` may be null; `logged`, when
/// given, is the product to log for auto-save.
KIVIProduct_var PrdAddNewPart(const KIVIProduct_var& father, const KIVIProduct_var& logged,
                              const KIVUnicodeString* partNumber);

/// A new product document as a component; empty on failure. Without a part number it gets a free
/// one.
KIVIProduct_var PrdAddNewProduct(const KIVUnicodeString& partNumber, const KIVIProduct_var& father);
