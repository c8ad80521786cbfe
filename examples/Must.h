#pragma once

#include <stdexcept>

#include "product/KIVProductStructure.h"

/// Throws for a failure: the reason that the library has left, else `otherwise`.
inline void Must(HRESULT code, const std::string& otherwise = "the library refused a step") {
  if (SUCCEEDED(code)) return;
  if (const KIVError_var error = KIVError::KIVGetLastError(code)) error->raise();
  throw std::runtime_error(otherwise);
}
