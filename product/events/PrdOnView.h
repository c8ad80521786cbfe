#pragma once

// What is on view, and how it is drawn again.

#include <vector>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// Of the product and its instances, those that lie in a structure that is shown.
std::vector<KIVIProduct_var> PrdListVisualizableInstances(const KIVISpecObject_var& feature);

/// Draws the tree nodes of those again. E_FAIL for null.
HRESULT PrdRedrawVisibleInstances(KIVIProduct* product);

/// The same for the shape of a part, under the product's own node.
HRESULT PrdRedrawShapeNode(KIVIProduct* product);

/// Connects the product to the views unless it is connected.
HRESULT KIVPrdActiveDefault(const KIVIProduct_var& product);
