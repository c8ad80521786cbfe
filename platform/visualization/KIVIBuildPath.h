#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// Makes the path to a shape, an element of one or a parameter below a given path.
KIV_INTERFACE(KIVIBuildPath, "")
class KIVIBuildPath : public virtual KIVBaseUnknown {
 public:
  /// A new path: `context`, which may be null, then the object's fathers that are not in it, then
  /// the object. The caller releases it.
  virtual HRESULT ExtractPathElement(const KIVPathElement* context, KIVPathElement** path) = 0;
};
