#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Answered by containers that have something to do before their document closes or unloads.
KIV_INTERFACE(KIVIOsmRemoveExits, "")
class KIVIOsmRemoveExits : public virtual KIVBaseUnknown {
 public:
  /// Called while the features still answer. A failure does not keep the document from closing.
  virtual HRESULT RemoveExits() = 0;
};
