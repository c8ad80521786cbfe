#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The state of the constraints of a coordinate system: 1 to be created, 2 created. E_FAIL on a
/// reference.
KIV_INTERFACE(KIVICSConstraintStatus, "")
class KIVICSConstraintStatus : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetStatus(int& status) = 0;
  virtual HRESULT SetStatus(int status) = 0;
};
