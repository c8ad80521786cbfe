#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVError)

/// The errors that wait to be shown to the user. Answered by the session.
KIV_INTERFACE(KIVIReporter, "")
class KIVIReporter : public virtual KIVBaseUnknown {
 public:
  /// Whether an error with this message is listed. Constant time.
  virtual int IsReported(const KIVUnicodeString& message) = 0;
  /// Appends the error and takes a reference of its own. The name may be empty.
  virtual HRESULT Report(const KIVUnicodeString& name, KIVError* error) = 0;
  virtual int GetCount() = 0;
  /// The error at a position from 1, in the order of the reports. Borrowed; null outside the list.
  virtual KIVError* GetError(int position) = 0;
  virtual KIVUnicodeString GetName(int position) = 0;
  /// Empties the list; the same message can be reported again.
  virtual void Clear() = 0;
};
