#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Moves a design to another context.
class KIVPrdCtxLinkServices {
 public:
  /// Makes the assembly that holds `instance` the context of its reference.
  static HRESULT ChangeContext(KIVIProduct_var& instance);
};
