#pragma once

// A virtual representation (KIVVirtualRep) stands for the shapes of a part that is not loaded.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVIProductRep)
KIV_DECLARE(KIVISpecAttrAccess)

/// The virtual representation of the product; empty when it has none.
KIVBaseUnknown_var PrdGetVirtualRep(const KIVBaseUnknown_var& product);

/// The representation that now stands for `noted`, which was stored earlier in this session. That
/// one may be virtual or deleted, since the reference's document was loaded or closed meanwhile.
/// Then this finds the representation that has or had the given name, or else the default one of
/// the product.
KIVIPrdRepresentation_var PrdPresentRepOf(const KIVIProduct_var& product,
                                          const KIVIPrdRepresentation_var& noted,
                                          const KIVUnicodeString& name = "Default");

/// The present name of a representation that was stored by the name `noted`, and may have been
/// renamed since. An unknown or empty name is answered unchanged.
KIVUnicodeString PrdPresentRepName(const KIVIProductRep_var& bag, const KIVUnicodeString& noted);

/// The present name of the representation that a component has stored as its choice. The
/// representation may have been renamed while the component's document was closed. An empty name
/// means that the user wants to see nothing.
KIVUnicodeString PrdChosenRepName(const KIVIProductRep_var& bag,
                                  const KIVISpecAttrAccess_var& storedBag);
