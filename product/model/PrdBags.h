#pragma once

// A product keeps its representations and its position in bags. There can be two bags for each
// KIVRepMode, told apart by `inContext`, which KIVIProduct calls `variant`. The main bag is the one
// for KIVRep3D with `inContext` 1.

#include "platform/visualization/KIVRepMode.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVIProductRep)
KIV_DECLARE(KIVISpecAttrAccess)

/// The product's bag for `mode` and `inContext` (the `variant` of KIVIProduct); empty when it has
/// none. With `create`, a missing bag is made. With `ownOnly`, a bag that belongs to the reference
/// counts as missing.
KIVISpecAttrAccess_var GetBagRepFeature(const KIVISpecAttrAccess_var& product,
                                        const KIVRepMode& mode, unsigned char inContext,
                                        unsigned char create, int ownOnly);

/// The bag that GetBagRepFeature finds, as the interface that reads and changes its
/// representations.
KIVIProductRep_var GetBagOfReps(const KIVIProduct_var& product, const KIVRepMode& mode,
                                unsigned char inContext, unsigned char create);

/// The main bag; empty when there is none, or no product.
KIVIProductRep_var PrdMainBagOf(const KIVIProduct_var& product);
/// The main bag of a product whose PrdMainBagToRead is known; `stored` may be null.
KIVIProductRep_var PrdMainBagOf(const KIVIProduct_var& product, const KIVBaseUnknown* stored);

/// The stored feature of the main bag. Borrowed; may be null.
KIVBaseUnknown* PrdMainBagFeatureOf(const KIVBaseUnknown* product);

/// The same for callers that only read its attributes. Makes no copy: while a place on view has no
/// bag of its own, this is the bag of the component that it shows.
const KIVBaseUnknown* PrdMainBagToRead(const KIVBaseUnknown* product);
/// The same for callers that only read its properties, which are not inherited: null while a place
/// on view has no bag of its own.
const KIVBaseUnknown* PrdOwnMainBagOf(const KIVBaseUnknown* product);

/// The active and the default representation of the main bag; empty when it has none.
KIVIPrdRepresentation_var PrdActiveRepOf(const KIVIProduct_var& product);
KIVIPrdRepresentation_var PrdDefaultRepOf(const KIVIProduct_var& product);

/// The shapes of a representation, which may be an empty handle, as far as they answer the
/// interface. Loads their documents where the settings allow it.
KIVListValKIVBaseUnknown_var PrdShapesOf(const KIVIPrdRepresentation_var& representation,
                                         const IID& answered = IID_KIVBaseUnknown);

/// All representations that a bag stores. `bag` may be an empty handle.
KIVListValKIVBaseUnknown_var PrdRepsIn(const KIVIProductRep_var& bag);

/// The representation that had this name before it was renamed; empty when there is none. Documents
/// that were closed then can still have paths with the old name.
KIVIPrdRepresentation_var PrdRepFormerlyNamed(const KIVUnicodeString& name,
                                              const KIVIProductRep_var& bag);
