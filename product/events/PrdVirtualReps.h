#pragma once

// The session's table of virtual representations: at most one for each product.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIPrdRepresentation)
KIV_DECLARE(KIVIProductRep)
KIV_DECLARE(KIVISpecAttrAccess)

/// Empty when the product has none.
KIVIPrdRepresentation_var PrdGetVirtualRep(const KIVIProduct_var& product);

/// A product that has one keeps it.
void PrdSetVirtualRep(const KIVIProduct_var& product,
                      const KIVIPrdRepresentation_var& representation);

/// For a representation that was noted earlier. When it is virtual or has left, since the
/// reference's document may have come or gone meanwhile, the one that has or had that name stands
/// in its place, else the product's default one.
KIVIPrdRepresentation_var PrdPresentRepOf(const KIVIProduct_var& product,
                                          const KIVIPrdRepresentation_var& noted,
                                          const KIVUnicodeString& name = "Default");

/// For a representation that was noted by a name, which it may have lost since. A name that nobody
/// has or had is answered as it is, and so is an empty one.
KIVUnicodeString PrdPresentRepName(const KIVIProductRep_var& bag, const KIVUnicodeString& noted);

/// The representation that a component stores as its choice, by its present name: it may have been
/// renamed while the component's document was closed. An empty name is the choice to show nothing.
KIVUnicodeString PrdChosenRepName(const KIVIProductRep_var& bag,
                                  const KIVISpecAttrAccess_var& storedBag);

/// Activates the representation that the document stores as chosen, else the default one. Empty
/// when there is none.
KIVIPrdRepresentation_var PrdActivateChosenRep(const KIVIProduct_var& product);

/// Whether there was one.
bool PrdForgetVirtualRep(const KIVBaseUnknown* product);
