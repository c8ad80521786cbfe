#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Writes the object, with a reference, through an output argument. E_FAIL when there is none.
template <class I>
HRESULT PrdHandOver(KIV_var<I> object, I*& out) {
  out = object.Detach();
  return out ? S_OK : E_FAIL;
}
