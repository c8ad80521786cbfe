#pragma once

#include <memory>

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
  /// The first root; empty when there is none.
  virtual KIVBaseUnknown_var GiveFirstDocRoot() {
    const std::unique_ptr<KIVListValKIVBaseUnknown_var> roots(GiveDocRoots());
    return roots && !roots->IsEmpty() ? (*roots)[1] : nullptr;
  }
};
