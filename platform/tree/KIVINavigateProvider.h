#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Lets an application add children to objects in the tree. Registered with a document under
/// IID_KIVINavigateProvider. The objects ask it in their GetChildren, not the tree.
KIV_INTERFACE(KIVINavigateProvider, "")
class KIVINavigateProvider : public virtual KIVBaseUnknown {
 public:
  /// Appends the added children of `object` to `*list`, which it makes when null. Each entry
  /// carries a reference for the caller.
  virtual HRESULT GetChildren(KIVBaseUnknown* object, KIVListPtrKIVBaseUnknown** list) = 0;
};
