#pragma once

#include "platform/system/KIVError.h"

/// While it lives, the last error (KIVError::KIVGetLastError) stays as it is: what is called
/// meanwhile neither takes it from a caller who has yet to ask for it, nor leaves another one.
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
