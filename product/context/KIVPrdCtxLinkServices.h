#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Moves a design to another context.
class KIVPrdCtxLinkServices {
 public:
  /// Redirects all pointers of the reference's document from the document of its first context to
  /// that of `instance`, which is meant to be a copy of it. Not undoable. E_FAIL without a context.
  static HRESULT ChangeContext(KIVIProduct_var& instance);
};
