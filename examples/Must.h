#pragma once

#include <stdexcept>
#include <string>

#include "product/KIVProductStructure.h"

/// Throws for a failure: the library's own message where it has left one, else `otherwise`.
inline void Must(HRESULT code, const std::string& otherwise = "the library refused a step") {
  if (SUCCEEDED(code)) return;
  const KIVError_var error = KIVError::KIVGetLastError(code);
  throw std::runtime_error(error ? error->GetNLSMessage().ConvertToChar() : otherwise);
}
