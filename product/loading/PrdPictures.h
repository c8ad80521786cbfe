#pragma once

// With the cache on, a part is drawn from its visualization file, its *picture*, wherever it is
// placed. Until the part is edited, it looks the same as that. So most places go on showing the
// picture when the part is loaded and when it leaves again: a plant may have a million.
//
// These functions own the question which places differ. Whatever makes one differ calls
// KIVSpecCopies::SingleOut where it does so; PrdFindPlacesThatDiffer forgets those that are like
// the others again. `product/tests/cells_user_test.cpp` looks for one that nobody has singled out.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVISpecObject)

/// Whether the component is drawn from the visualization file of its part, and has chosen no other
/// shape. With `file`, the document of a visualization file, answers false for a component that is
/// drawn from another file, such as one made from an older version of the part.
bool PrdShowsPicture(const KIVIProduct_var& component, const KIVDocument* file = nullptr);
/// Whether the component has not turned from the picture to the part. Costs less than
/// PrdShowsPicture, and is also true when the file of the picture is missing.
bool PrdHasKeptPicture(const KIVIProduct_var& component);

/// Finds out which places of a part differ from its picture. Call it before the part comes or goes.
/// Costs by the places that have differed since the last call; after a save of the part, by all.
void PrdFindPlacesThatDiffer(const KIVIProduct_var& reference);

/// Whether all places of the reference show its picture, but for those that PrdForEachSingledOut
/// gives: components that are made from it, and places in assemblies above that show anything else,
/// have a node in a tree or inputs of their own, or that something points at. False for an
/// assembly.
bool PrdPlacesShowItsPicture(const KIVIProduct_var& reference);

/// Calls `visit` for those places that have to hear when the document of the reference comes or
/// goes: the ones that differ while the others show the picture, else all that are in use.
void PrdForEachPlaceToTell(const KIVIProduct_var& reference,
                           const std::function<void(const KIVBaseUnknown_var&)>& visit);
/// Those of PrdForEachPlaceToTell that a view shows.
std::vector<KIVIProduct_var> PrdListShownPlaces(const KIVIProduct_var& reference);

/// Has those of the components that have kept the picture of their part show the part itself.
void PrdShowPartsForPictures(const KIVListValKIVBaseUnknown_var& components);
