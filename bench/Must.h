#pragma once

#include <stdexcept>

#include "platform/system/KIVBaseUnknown.h"

/// A benchmark must not time work that was refused.
inline void Must(HRESULT code) {
  if (FAILED(code)) throw std::runtime_error("refused");
}
