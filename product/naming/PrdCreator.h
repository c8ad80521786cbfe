#pragma once

#include "platform/system/KIVObject.h"

/// Base of the factories through which others make an object of the class `Made`, which they know
/// by name only.
template <class Made>
class PrdCreator : public KIVICreateInstance {
 public:
  HRESULT CreateInstance(void** out) override {
    if (!out) return E_POINTER;
    *out = static_cast<KIVBaseUnknown*>(new Made);
    return S_OK;
  }
};
