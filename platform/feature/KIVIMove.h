#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

class KIVMathTransformation;

/// An object that is moved by moving others: a proxy connector.
KIV_INTERFACE(KIVIMove, "")
class KIVIMove : public virtual KIVBaseUnknown {
 public:
  virtual void Move(const KIVMathTransformation& transformation) = 0;
  /// The objects that a move displaces.
  virtual KIVListValKIVBaseUnknown_var GetMovable() = 0;
};
