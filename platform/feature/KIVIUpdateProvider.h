#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// Adds steps to the update of a document's features. Registered in the document's KIVIProviders;
/// `worker` is the feature that is being updated or asked.
KIV_INTERFACE(KIVIUpdateProvider, "")
class KIVIUpdateProvider : public virtual KIVBaseUnknown {
 public:
  /// 0 when done.
  virtual int Update(const KIVISpecObject_var& worker, const KIVBaseUnknown_var& domain) = 0;
  /// For work that the question itself needs. The answer changes nothing: a provider that has a
  /// reason to update `worker` marks it with `SetUpToDate(0)` when the reason arises.
  virtual unsigned char IsUpToDate(const KIVISpecObject_var& worker,
                                   const KIVBaseUnknown_var& domain) = 0;
  virtual void Reserved2(const KIVISpecObject_var& worker) = 0;
  virtual int Reserved3(const KIVISpecObject_var& worker) = 0;
};
