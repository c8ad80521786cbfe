#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVPathElement;

/// An object that knows its place in an assembly.
KIV_INTERFACE(KIVIPathAccess, "")
class KIVIPathAccess : public virtual KIVBaseUnknown {
 public:
  /// Makes the path from the topmost father down to the object; the caller releases it. For a
  /// connector it is the path of its product, followed by the object that the connector points at.
  virtual KIVPathElement* ExtractPathElement() = 0;
};
