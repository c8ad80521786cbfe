#pragma once

#include "platform/system/KIVError.h"

/// Keeps the last error as it is for a scope: calls within the scope neither take it from a caller
/// who has yet to ask for it, nor leave an error of their own.
class KIVLastErrorScope {
 public:
  KIVLastErrorScope();
  ~KIVLastErrorScope();
  KIVLastErrorScope(const KIVLastErrorScope&) = delete;
  KIVLastErrorScope& operator=(const KIVLastErrorScope&) = delete;

 private:
  KIVError_var m_error;
  HRESULT m_code;
};
