#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Lets an instance act around a synchronization that has something to do on it.
KIV_INTERFACE(KIVISpecSynchronize, "")
class KIVISpecSynchronize : public virtual KIVBaseUnknown {
 public:
  /// After a failure the instance is not synchronized.
  virtual HRESULT OnBeforeSynchronize() = 0;
  virtual HRESULT OnAfterSynchronize() = 0;
};
