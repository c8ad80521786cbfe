#pragma once

#include "platform/document/clipboard/KIVFormat.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// Lets an application change what a copy takes along. Registered in a document's KIVIProviders.
KIV_INTERFACE(KIVICCPProvider, "")
class KIVICCPProvider : public virtual KIVBaseUnknown {
 public:
  /// Puts into `answer` what the copy must take along with `object`, and then answers 1.
  virtual int AddToBoundary(KIVBaseUnknown* object, const KIVListValKIVBaseUnknown_var& objects,
                            KIVListValKIVBaseUnknown_var& answer, const KIVFormat* format) = 0;
  /// Puts into `answer` what the copy must leave out because of `object`, and then answers 1.
  virtual int RemoveFromBoundary(KIVBaseUnknown* object,
                                 const KIVListValKIVBaseUnknown_var& boundary,
                                 KIVListValKIVBaseUnknown_var& answer, const KIVFormat* format) = 0;
};
