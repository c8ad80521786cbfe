#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// The top objects of a document. Every document answers it, and nothing else does.
KIV_INTERFACE(KIVIDocRoots, "")
class KIVIDocRoots : public virtual KIVBaseUnknown {
 public:
  /// A new list, or null when there is no root. The first one is the root product or the drawable
  /// root.
  virtual KIVListValKIVBaseUnknown_var* GiveDocRoots() = 0;
  /// Roots cannot be given from outside: ignored.
  virtual void FeedDocRoots(KIVBaseUnknown* root) = 0;
};
