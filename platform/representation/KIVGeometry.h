#pragma once

#include <vector>

#include "platform/system/KIVBaseUnknown.h"

/// An element of a shape. Its late type is also a kind of "KIVGeometry".
KIV_INTERFACE(KIVGeometry, "")
class KIVGeometry : public virtual KIVBaseUnknown {
 public:
  /// Nine numbers a triangle: x, y and z of its corners.
  virtual std::vector<double> GetTriangles() = 0;
};
