#pragma once

// Tells which products are shown in views and trees, and redraws them.

#include <vector>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// Whether a window or a tree shows the product as a root.
bool PrdIsRootOnView(const KIVIProduct_var& product);

/// Whether any root or tree is shown. False in a batch program.
bool PrdIsAnythingOnView();

/// The product and its instances, as far as their root is shown.
std::vector<KIVIProduct_var> PrdListVisualizableInstances(const KIVISpecObject_var& feature);

/// Redraws the tree nodes of the object and of its instances at every level. Objects without a node
/// cost nothing, so callers need not ask whether the object is shown. Does nothing for null.
void PrdRedrawNodes(const KIVBaseUnknown_var& object);

/// Redraws the shape of a part, which the tree shows below the node of the product.
HRESULT PrdRedrawShapeNode(KIVIProduct* product);

/// Connects the product to the views unless it is connected.
HRESULT KIVPrdActiveDefault(const KIVIProduct_var& product);
