#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// Makes the path to a shape, an element of one or a parameter below a given path.
KIV_INTERFACE(KIVIBuildPath, "")
class KIVIBuildPath : public virtual KIVBaseUnknown {
 public:
  /// Makes a new path, which the caller releases. It begins with the objects of `context`, which
  /// may be null; then come those fathers of this object that are not in `context`, then this
  /// object.
  virtual HRESULT ExtractPathElement(const KIVPathElement* context, KIVPathElement** path) = 0;
};
