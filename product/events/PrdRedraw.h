#pragma once

#include "platform/tree/KIVIRedrawEvent.h"
#include "product/interfaces/KIVPrdForward.h"

/// Redraws the object's nodes in the specification tree. Does nothing for an object without any.
inline void PrdRedraw(const KIVIRedrawEvent_var& object) {
  if (object) object->Redraw();
}

/// Redraws the product and all its instances, and again after each undo and redo.
void PrdRedrawInstances(const KIVIProduct_var& product);

/// Redraws only the icon and the masks of the object's nodes, however many children it has.
inline void PrdRedrawLook(const KIVIRedrawEvent_var& object) {
  if (object) object->RefreshState();
}
