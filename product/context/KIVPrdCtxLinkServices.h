#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Moves a design to another context.
class KIVPrdCtxLinkServices {
 public:
  /// `instance` is an instance of a design, in a copy of the document that has the first context of
  /// the design. Makes all pointers from the design's document into the original document lead into
  /// that copy. Not undoable. E_FAIL when the design has no context.
  static HRESULT ChangeContext(KIVIProduct_var& instance);
};
