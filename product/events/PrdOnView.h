#pragma once

// What is on view, and how it is drawn again.

#include <vector>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)

/// Whether a window or a tree shows the product as a root.
bool PrdIsRootOnView(const KIVIProduct_var& product);

/// Whether there is any such root, or any tree. A batch program shows nothing.
bool PrdIsAnythingOnView();

/// Of the product and its instances, those that lie in a structure that is shown.
std::vector<KIVIProduct_var> PrdListVisualizableInstances(const KIVISpecObject_var& feature);

/// Has the tree nodes of the object and of its instances at every level drawn again. A tree has
/// nodes only for what it shows, so nobody need ask what is on view. Nothing for null.
void PrdRedrawNodes(const KIVBaseUnknown_var& object);

/// The same for the shape of a part, under the product's own node.
HRESULT PrdRedrawShapeNode(KIVIProduct* product);

/// Connects the product to the views unless it is connected.
HRESULT KIVPrdActiveDefault(const KIVIProduct_var& product);
