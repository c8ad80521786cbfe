#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Tells whether a synchronization has changed a feature.
/// Left to the features of other applications: none of ours answers it.
KIV_INTERFACE(KIVIModifiedBySynchro, "")
class KIVIModifiedBySynchro : public virtual KIVBaseUnknown {
 public:
  virtual int IsModifiedBySynchro() = 0;
};
