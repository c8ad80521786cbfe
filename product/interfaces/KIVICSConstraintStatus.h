#pragma once

#include "platform/system/KIVBaseUnknown.h"

enum PrdCSConstraintState { PrdCSToConstrain = 1, PrdCSConstrained = 2 };

/// The PrdCSConstraintState of a coordinate system, for the session. E_FAIL on a reference.
KIV_INTERFACE(KIVICSConstraintStatus, "")
class KIVICSConstraintStatus : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetStatus(int& status) = 0;
  virtual HRESULT SetStatus(int status) = 0;
};
