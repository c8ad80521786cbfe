#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVISpecObject)

/// Adds steps to the update of a document's features. Registered in the document's KIVIProviders;
/// `worker` is the feature that is being updated or asked.
KIV_INTERFACE(KIVIUpdateProvider, "")
class KIVIUpdateProvider : public virtual KIVBaseUnknown {
 public:
  /// Called when `worker` is updated. 0 when done.
  virtual int Update(const KIVISpecObject_var& worker, const KIVBaseUnknown_var& domain) = 0;
  /// Called when somebody asks `worker` whether it is up to date, so that the provider can check
  /// its own data, too. What it returns is ignored: a provider that needs an update of `worker`
  /// calls `SetUpToDate(0)` on it as soon as it knows.
  virtual unsigned char IsUpToDate(const KIVISpecObject_var& worker,
                                   const KIVBaseUnknown_var& domain) = 0;
  virtual void Reserved2(const KIVISpecObject_var& worker) = 0;
  virtual int Reserved3(const KIVISpecObject_var& worker) = 0;
};
