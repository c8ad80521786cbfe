#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// The version tags that a container has in its file. Answered by every container.
KIV_INTERFACE(KIVIStoredProjectFlag, "")
class KIVIStoredProjectFlag : public virtual KIVBaseUnknown {
 public:
  /// Gives the version tags as they were read or last saved; none for a container that was never
  /// saved.
  virtual HRESULT GetStoredFlags(KIVListValKIVUnicodeString& flags) = 0;
};
