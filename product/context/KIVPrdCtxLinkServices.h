#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Moves a design to another context.
class KIVPrdCtxLinkServices {
 public:
  /// `instance` is a copy of the first context of its reference. Makes all pointers of the
  /// reference's document that lead into the document of that context lead into the document of
  /// `instance`. Not undoable. E_FAIL without a context.
  static HRESULT ChangeContext(KIVIProduct_var& instance);
};
