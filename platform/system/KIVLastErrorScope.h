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

/// Makes a call that can be refused, and answers its code. The reason of a failure is what the call
/// itself has left pending, or whoever it has asked, such as a provider or data management. What
/// was pending before is none, and is dropped. `refuse` gets the code of a failure that nobody has
/// explained; it leaves a reason and answers the code. Without it, such a failure has none.
template <class Call, class Refuse = std::identity>
HRESULT KIVWithOwnReason(Call call, Refuse refuse = {}) {
  KIVError::KIVCleanLastError();
  const HRESULT code = call();
  return FAILED(code) && !KIVMoveLastErrorTo(code) ? refuse(code) : code;
}
