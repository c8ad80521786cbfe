#pragma once

// What the 3D view of a product is made of, beside its components.

#include <functional>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVI3DGeoVisu)
KIV_DECLARE(KIVILinkableObject)

/// The view of the shape or, when it has none, that of the root of its document. May be empty.
KIVI3DGeoVisu_var PrdViewOfShape(const KIVILinkableObject_var& shape);

/// Draws a component again whose document was closed and opened, or that was removed and restored.
/// A window on the component has stayed open meanwhile, without its shapes.
void PrdDrawAnewWhenBlank(const KIVBaseUnknown* component);

/// Visits the children that the 3D providers of the object's document add to it, in order.
void PrdForEachProvidedChild(KIVBaseUnknown* object,
                             const std::function<void(KIVBaseUnknown*)>& visit);
