#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// An object that knows its place in an assembly.
KIV_INTERFACE(KIVIPathAccess, "")
class KIVIPathAccess : public virtual KIVBaseUnknown {
 public:
  /// A new path from the topmost father down to the object; the caller releases it. For a
  /// connector: the path of its product, then the object it points at.
  virtual KIVPathElement* ExtractPathElement() = 0;
};
