#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The root product of a product document.
KIV_INTERFACE(KIVIPrdDocRoot, "")
class KIVIPrdDocRoot : public virtual KIVBaseUnknown {
 public:
  /// A new list that holds the root product; null when the document has none.
  virtual KIVListValKIVBaseUnknown_var* GiveDocRoots() = 0;

  /// The root cannot be set from outside: the object is released and ignored.
  virtual void FeedDocRoots(KIVBaseUnknown* root) = 0;
};
