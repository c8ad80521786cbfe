#pragma once

// These functions upgrade one product of an older document to the current model. The container of
// the document decides which of them are needed.

#include "product/interfaces/KIVPrdForward.h"

class KIVDocument;

/// Counts an upgraded document as changed, so that it is saved when the user saves all: instances
/// of its products may store values for the features that the upgrade has added. A user who only
/// closes the document is not asked to save it.
void PrdCountAsChanged(KIVDocument* upgraded);

/// Adds the attributes that the product and its instances lack.
HRESULT KIVPrdUpdateStructureFromLocalR1(const KIVIProduct_var& product);

/// Stores the current version in a product that has the attribute "_PrdVersion".
HRESULT KIVPrdBackDownStrings(const KIVIProduct_var& product);

/// Completes a product without "_PrdVersion". S_FALSE when something was added, otherwise E_FAIL.
HRESULT KIVPrdBackPlugPos(const KIVIProduct_var& product);

/// Copies the position from the geometry discipline into the main bag (version 2).
HRESULT KIVPrdBackupPos(const KIVIProduct_var& product);

/// Turns the master shape of the geometry discipline into a representation (version 3).
HRESULT KIVPrdTranslate(const KIVIProduct_var& product);

/// Replaces each "PRDBAGOFREPS" bag by a "PRDBAGREP" with the same shapes.
HRESULT KIVPrdUpgradeBag(const KIVIProduct_var& product);

/// Removes the bag that the instance got in an older version, so that it shows the main bag of its
/// reference.
HRESULT PrdUpgradeBagRepLinks(const KIVIProduct_var& instance);

/// Calls PrdUpgradeBagRepLinks, and gives the instance the version of its reference.
HRESULT PrdUpgradeInstanceFromRef(const KIVIProduct_var& instance);

/// Calls PrdUpgradeInstanceFromRef, and copies the position to the main bag. Older documents keep
/// it in the geometry discipline ("ASMGEOMETRY").
HRESULT PrdUpgradeGeometryToBag(const KIVIProduct_var& instance);
