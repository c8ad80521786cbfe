#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// The older graphic properties of assemblies, under which hiding a product without a shape hides
/// its children.
KIV_INTERFACE(KIVIAsmGraphicProperties, "")
class KIVIAsmGraphicProperties : public virtual KIVBaseUnknown {
 public:
  /// 1 when the product shows a shape of its own.
  virtual int ShowsShape() = 0;
};

/// Base of its implementations.
class KIVExtIAsmGraphicProperties : public KIVIAsmGraphicProperties {
  KIV_CLASS(KIVExtIAsmGraphicProperties)
};
