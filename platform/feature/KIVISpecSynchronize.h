#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by an instance that has something to do before or after it is synchronized. Called only
/// when the synchronization has to change the instance.
KIV_INTERFACE(KIVISpecSynchronize, "")
class KIVISpecSynchronize : public virtual KIVBaseUnknown {
 public:
  /// After a failure the instance is not synchronized.
  virtual HRESULT OnBeforeSynchronize() = 0;
  virtual HRESULT OnAfterSynchronize() = 0;
};
