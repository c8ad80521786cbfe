#pragma once

#include "platform/tree/KIVIRedrawEvent.h"

/// Has the object's nodes in the specification tree drawn again. Nothing for an object without any.
inline void PrdRedraw(const KIVIRedrawEvent_var& object) {
  if (object) object->Redraw();
}
