#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// Makes the path that leads down to this object: a shape, an element of a shape or a parameter.
KIV_INTERFACE(KIVIBuildPath, "")
class KIVIBuildPath : public virtual KIVBaseUnknown {
 public:
  /// Makes a new path, which the caller releases. It begins with the objects of `context`, which
  /// may be null; then come those fathers of this object that are not in `context`, then this
  /// object.
  virtual HRESULT ExtractPathElement(const KIVPathElement* context, KIVPathElement** path) = 0;
};
