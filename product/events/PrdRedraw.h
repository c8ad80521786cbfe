#pragma once

#include "platform/tree/KIVIRedrawEvent.h"
#include "product/interfaces/KIVPrdForward.h"

/// Has the object's nodes in the specification tree drawn again. Nothing for an object without any.
inline void PrdRedraw(const KIVIRedrawEvent_var& object) {
  if (object) object->Redraw();
}

/// Redraws the product and all its instances, and again after each undo and redo.
void PrdRedrawInstances(const KIVIProduct_var& product);

/// Only the icon and the masks, however many children the object has.
inline void PrdRedrawLook(const KIVIRedrawEvent_var& object) {
  if (object) object->RefreshState();
}
