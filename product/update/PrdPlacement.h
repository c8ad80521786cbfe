#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)

/// Of an assembly's references, only the root may be placed in another assembly. Throws the error
/// that tells the user so, as instantiating any other there does.
void PrdCheckPlacement(const KIVIProduct_var& product, const KIVDocument* document);
