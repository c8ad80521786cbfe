#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// An object that can be placed below a given path: geometry and parameters.
KIV_INTERFACE(KIVIBuildPath, "")
class KIVIBuildPath : public virtual KIVBaseUnknown {
 public:
  /// A new path: `context`, which may be null, then the object's fathers that are not in it, then
  /// the object. The caller releases it.
  virtual HRESULT ExtractPathElement(const KIVPathElement* context, KIVPathElement** path) = 0;
};
