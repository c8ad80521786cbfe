#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Edits an instance, and updates all paths that lead through it. Only instances answer it.
KIV_INTERFACE(KIVIPrdHandleImpactsOnInstance, "")
class KIVIPrdHandleImpactsOnInstance : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT RenameInstance(KIVUnicodeString newName) = 0;
};
