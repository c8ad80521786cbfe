#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by containers that have something to do before their document closes or unloads.
KIV_INTERFACE(KIVIOsmRemoveExits, "")
class KIVIOsmRemoveExits : public virtual KIVBaseUnknown {
 public:
  /// The features still answer. A failure refuses nothing.
  virtual HRESULT RemoveExits() = 0;
};
