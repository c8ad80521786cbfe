#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVError)

/// The reason why the product may not become a component in the document; empty when it may. Of all
/// references of an assembly, only the root can be used in other documents.
KIVError_var PrdObjectionToPlacement(const KIVIProduct_var& product, const KIVDocument* document);
