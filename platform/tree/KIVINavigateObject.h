#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// An object that a tree can show. Both lists are new, and null for none.
KIV_INTERFACE(KIVINavigateObject, "")
class KIVINavigateObject : public virtual KIVBaseUnknown {
 public:
  /// The first text is that of the node.
  virtual KIVListValKIVUnicodeString* GetIdentificators() = 0;
  virtual KIVListValKIVBaseUnknown_var* GetChildren() = 0;
};
