#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Lets an application draw further objects below an object. Registered with a document under
/// IID_KIVI3DVisuProvider.
KIV_INTERFACE(KIVI3DVisuProvider, "")
class KIVI3DVisuProvider : public virtual KIVBaseUnknown {
 public:
  /// Appends the further objects to `list`, which it makes when null. Each entry carries a
  /// reference for the caller.
  virtual HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown*& list) = 0;
};
