#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// An object that can have a node in a tree. Both operations return a new list, or null for none.
KIV_INTERFACE(KIVINavigateObject, "")
class KIVINavigateObject : public virtual KIVBaseUnknown {
 public:
  /// The texts of the object. The first one is shown on the node.
  virtual KIVListValKIVUnicodeString* GetIdentificators() = 0;
  virtual KIVListValKIVBaseUnknown_var* GetChildren() = 0;
};
