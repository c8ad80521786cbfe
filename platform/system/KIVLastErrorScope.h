#pragma once

#include "platform/system/KIVError.h"

/// The last error is the same afterwards: what is done while one lives neither takes it from a
/// caller who has yet to ask for it, nor leaves an error of its own.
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
