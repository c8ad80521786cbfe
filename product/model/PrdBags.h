#pragma once

// A product keeps its representations and its position in bags, one for each mode, in context or
// not. The main bag is that of KIVRep3D in context.

#include "platform/visualization/KIVRepMode.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVIProductRep)
KIV_DECLARE(KIVISpecAttrAccess)

/// The bag, or empty. With `create` a missing one is made; with `ownOnly` one that belongs to
/// another feature does not count.
KIVISpecAttrAccess_var GetBagRepFeature(const KIVISpecAttrAccess_var& product,
                                        const KIVRepMode& mode, unsigned char inContext,
                                        unsigned char create, int ownOnly);

/// The same, as the interface through which its representations are read and changed.
KIVIProductRep_var GetBagOfReps(const KIVIProduct_var& product, const KIVRepMode& mode,
                                unsigned char inContext, unsigned char create);

/// The main bag; empty when there is none, or no product.
KIVIProductRep_var PrdMainBagOf(const KIVIProduct_var& product);
/// The same, where its feature has been looked up: `stored` may be null.
KIVIProductRep_var PrdMainBagOf(const KIVIProduct_var& product, const KIVBaseUnknown* stored);

/// The same as a feature; borrowed.
KIVBaseUnknown* PrdMainBagFeatureOf(const KIVBaseUnknown* product);

/// Of the main bag; empty when it has none.
KIVIPrdRepresentation_var PrdActiveRepOf(const KIVIProduct_var& product);
KIVIPrdRepresentation_var PrdDefaultRepOf(const KIVIProduct_var& product);

/// All that a bag stores. The bag may be empty.
KIVListValKIVBaseUnknown_var PrdRepsIn(const KIVIProductRep_var& bag);

/// The one that had the name before a rename; empty when there is none. Documents that were closed
/// then may still have paths with it.
KIVIPrdRepresentation_var PrdRepFormerlyNamed(const KIVUnicodeString& name,
                                              const KIVIProductRep_var& bag);
