#pragma once

// Ways to make components and roots beyond those of KIVIProduct.

#include "platform/feature/KIVISpecAttrKey.h"
#include "product/interfaces/KIVPrdForward.h"

/// The attributes of a component that describe the part and not its place: geometry, connectors on
/// it, and design contexts. A component that replaces another one does not take them over
/// (KIVSpecSuccession). Connections look for the same geometry on the new part, and PrdContextsAt
/// decides whether the new part becomes the context.
KIVListValKIVISpecAttrKey_var PrdKeysOfThePart();

/// Places an instance that has no father yet, and announces it. With `makeLink`, also links its
/// document to that of the father.
HRESULT AddComponentFromInstance(const KIVIProduct_var& father, const KIVIProduct_var& instance,
                                 int makeLink);

/// Makes a new part document and adds it as a component; empty on failure. `partNumber` may be
/// null. `logged` may be null too; otherwise it is written to the auto-save log (PrdLoggedPart).
KIVIProduct_var PrdAddNewPart(const KIVIProduct_var& father, const KIVIProduct_var& logged,
                              const KIVUnicodeString* partNumber);

/// Makes a new product document and adds it as a component; empty on failure. An empty part number
/// stands for the next free one.
KIVIProduct_var PrdAddNewProduct(const KIVUnicodeString& partNumber, const KIVIProduct_var& father);
