#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Numbers the components of an assembly for its bill of materials.
KIV_INTERFACE(KIVIProductNumbering, "")
class KIVIProductNumbering : public virtual KIVBaseUnknown {
 public:
  /// Gives each distinct reference with a shape a letter label, or with `integerMode` an integer.
  /// With `keepExisting` and an unchanged mode only new ones are numbered. One that has left the
  /// structure loses its number, and gets a new one when it comes back; while its file is missing,
  /// it keeps the number. E_FAIL unless the product is a root.
  virtual HRESULT NumberProducts(int integerMode, int keepExisting) = 0;
};
