#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVProductLogError)

/// Records, for support, an attempt to remove a root product while its document stays.
class KIVProductLogError : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVProductLogError)

 public:
  KIVProductLogError();

  /// Adds a line to the abnormal-end report, and writes the last transaction and the call stack to
  /// a second file beside it. The variable "KIVErrorLog" names the report.
  void ProductLogAbend();
};
