#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIContainer)

/// The reference products of the container, in the order of their creation. Loads no document, and
/// makes no extension on components.
KIVListValKIVIProduct_var PrdListContainerReferences(const KIVIContainer_var& container);

/// Starts a container through its KIVIPrdInit. E_UNEXPECTED for null.
HRESULT PrdInitContainerForPrdStructure(KIVIContainer* container);
