#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)

/// Of an assembly's references, only the root may be placed in another assembly. Instantiating any
/// other there throws: who has something to prepare for the instance asks first.
bool PrdMayBePlacedIn(const KIVIProduct_var& product, const KIVDocument* document);

/// Throws the error that tells the user why it may not.
void PrdCheckPlacement(const KIVIProduct_var& product, const KIVDocument* document);
