#pragma once

#include <functional>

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

/// Gives the pending error this failure code in place of its own. False when none is pending.
bool KIVMoveLastErrorTo(HRESULT code);

/// Makes a call that can be refused, and answers its code. The reason of a failure is an error that
/// was left pending during the call: by the call itself, or by somebody whom it has asked, such as
/// a provider or data management. An older error is dropped. When nobody has left one, `refuse`
/// gets the code: it leaves a reason, and answers the code. Without `refuse`, there is no reason
/// then.
template <class Call, class Refuse = std::identity>
HRESULT KIVWithOwnReason(Call call, Refuse refuse = {}) {
  KIVError::KIVCleanLastError();
  const HRESULT code = call();
  return FAILED(code) && !KIVMoveLastErrorTo(code) ? refuse(code) : code;
}
