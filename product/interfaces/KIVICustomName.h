#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Splits file paths in a way that a company chooses for itself. Answered by an extension of
/// KIVPrdQOZFNXUserExit.
KIV_INTERFACE(KIVICustomName, "")
class KIVICustomName : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT SplitPath(const KIVUnicodeString& path, KIVUnicodeString& name,
                            KIVUnicodeString& extension) = 0;
};
