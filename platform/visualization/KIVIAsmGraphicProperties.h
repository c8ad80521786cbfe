#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// An older form of the graphic properties of an assembly. Hiding a product that answers it, and
/// has no shape, hides its children.
KIV_INTERFACE(KIVIAsmGraphicProperties, "")
class KIVIAsmGraphicProperties : public virtual KIVBaseUnknown {
 public:
  /// 1 when the product shows a shape of its own.
  virtual int ShowsShape() = 0;
};

/// Base of the classes that implement KIVIAsmGraphicProperties.
class KIVExtIAsmGraphicProperties : public KIVIAsmGraphicProperties {
  KIV_CLASS(KIVExtIAsmGraphicProperties)
};
