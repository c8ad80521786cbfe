#pragma once

// What the 3D view of a product is made of, beside its components.

#include <functional>

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVI3DGeoVisu)
KIV_DECLARE(KIVILinkableObject)

/// The shape's own view or, when it has none, that of its document's root. May be empty.
KIVI3DGeoVisu_var PrdViewOfShape(const KIVILinkableObject_var& shape);

/// A window on a component keeps it on view, but without the shapes that leave with its document or
/// with its place. Draws it again when it is back.
void PrdDrawAnewWhenBlank(const KIVBaseUnknown* component);

/// Visits the children that the 3D providers of the object's document give it, in order.
void PrdForEachProvidedChild(KIVBaseUnknown* object,
                             const std::function<void(KIVBaseUnknown*)>& visit);
