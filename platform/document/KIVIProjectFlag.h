#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

/// The version tags of the data in a container, answered by the application that owns its late
/// type. Both lists are new.
KIV_INTERFACE(KIVIProjectFlag, "")
class KIVIProjectFlag : public virtual KIVBaseUnknown {
 public:
  /// Written at each save.
  virtual KIVListValKIVUnicodeString* GetCurrentFlags() = 0;
  /// A file with a flag outside this list comes from a newer release and is not opened.
  virtual KIVListValKIVUnicodeString* GetKnownFlags() = 0;
};
