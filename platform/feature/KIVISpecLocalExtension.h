#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Tells whether an instance has extension features that its reference lacks.
/// Left to the features of other applications: none of ours answers it.
KIV_INTERFACE(KIVISpecLocalExtension, "")
class KIVISpecLocalExtension : public virtual KIVBaseUnknown {
 public:
  virtual int HasLocalExtensions() = 0;
};
