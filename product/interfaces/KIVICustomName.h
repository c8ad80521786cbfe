#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// A site's own way to split file paths. Answered by an extension of KIVPrdQOZFNXUserExit.
KIV_INTERFACE(KIVICustomName, "")
class KIVICustomName : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT SplitPath(const KIVUnicodeString& path, KIVUnicodeString& name,
                            KIVUnicodeString& extension) = 0;
};
