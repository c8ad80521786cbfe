#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// A named point of view.
KIV_INTERFACE(KIVICamera, "")
class KIVICamera : public virtual KIVBaseUnknown {
 public:
  virtual const KIVString& GetName() const = 0;
};
