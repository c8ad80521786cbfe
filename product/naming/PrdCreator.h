#pragma once

#include "platform/system/KIVObject.h"

/// Base of the factories through which the knowledge engine makes an object of the class `Made`,
/// which it knows by name only.
template <class Made>
class PrdCreator : public KIVICreateInstance {
 public:
  HRESULT CreateInstance(void** out) override {
    if (!out) return E_POINTER;
    *out = static_cast<KIVBaseUnknown*>(new Made);
    return S_OK;
  }
};
