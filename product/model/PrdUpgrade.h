#pragma once

// Bring one product of an older document up to the current model. The start of a product container
// decides which of them to run.

#include "product/interfaces/KIVPrdForward.h"

class KIVDocument;

/// Has a document saved with the others although nobody has edited it: components in these keep
/// their places in copies of what an upgrade has made. Who only looks is not asked to save it.
void PrdCountAsChanged(KIVDocument* upgraded);

/// Adds the attributes that the product lacks, to its instances too.
HRESULT KIVPrdUpdateStructureFromLocalR1(const KIVIProduct_var& product);

/// Marks a product that has "_PrdVersion" as current.
HRESULT KIVPrdBackDownStrings(const KIVIProduct_var& product);

/// Completes a product without "_PrdVersion": S_FALSE when it did, else E_FAIL.
HRESULT KIVPrdBackPlugPos(const KIVIProduct_var& product);

/// Copies the position from the geometry discipline into the main bag (version 2).
HRESULT KIVPrdBackupPos(const KIVIProduct_var& product);

/// Turns the master shape of the geometry discipline into a representation (version 3).
HRESULT KIVPrdTranslate(const KIVIProduct_var& product);

/// Replaces each "PRDBAGOFREPS" bag by a "PRDBAGREP" with the same shapes.
HRESULT KIVPrdUpgradeBag(const KIVIProduct_var& product);

/// Makes the instance's main bag an instance of its reference's.
HRESULT PrdUpgradeBagRepLinks(const KIVIProduct_var& instance);

/// The same, and takes over the reference's version.
HRESULT PrdUpgradeInstanceFromRef(const KIVIProduct_var& instance);

/// The same, and carries the position of the geometry discipline over to the bag.
HRESULT PrdUpgradeGeometryToBag(const KIVIProduct_var& instance);
