#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Moves a design to another context.
class KIVPrdCtxLinkServices {
 public:
  /// `instance` is a copy of the first context of its reference, the design. Every pointer from the
  /// design's document into the document of that context then leads into the document of
  /// `instance`. Not undoable. E_FAIL without a context.
  static HRESULT ChangeContext(KIVIProduct_var& instance);
};
