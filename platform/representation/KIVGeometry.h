#pragma once

#include <vector>

#include "platform/system/KIVBaseUnknown.h"

/// An element of a shape, as a face. `IsAKindOf("KIVGeometry")` is true for it, too.
KIV_INTERFACE(KIVGeometry, "")
class KIVGeometry : public virtual KIVBaseUnknown {
 public:
  /// Nine numbers for each triangle: x, y and z of its three corners.
  virtual std::vector<double> GetTriangles() = 0;
};
