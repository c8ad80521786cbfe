#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by other applications on a component, to be called before and after it is moved over to
/// a new reference.
KIV_INTERFACE(KIVIExitConciliator, "")
class KIVIExitConciliator : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT StartConciliation() = 0;
  virtual HRESULT EndConciliation() = 0;
};
