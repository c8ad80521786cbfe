#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)

/// Throws when the product may not become a component in the document. Of all references of an
/// assembly, only the root can be used in other documents.
void PrdCheckPlacement(const KIVIProduct_var& product, const KIVDocument* document);
