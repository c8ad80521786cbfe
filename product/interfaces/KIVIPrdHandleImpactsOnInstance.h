#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Edits an instance and mends the paths that lead through it. References do not answer it.
KIV_INTERFACE(KIVIPrdHandleImpactsOnInstance, "")
class KIVIPrdHandleImpactsOnInstance : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT RenameInstance(KIVUnicodeString newName) = 0;
};
