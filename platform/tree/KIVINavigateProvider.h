#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Gives objects further children in the tree. Registered with a document under
/// IID_KIVINavigateProvider and asked by the objects, not by the tree.
KIV_INTERFACE(KIVINavigateProvider, "")
class KIVINavigateProvider : public virtual KIVBaseUnknown {
 public:
  /// Appends to `*list`, which it makes when null. Each entry carries a reference for the caller.
  virtual HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) = 0;
};
