#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Edits the publications of a product, and updates all paths that end at them.
KIV_INTERFACE(KIVIPrdHandleImpactsOnReference, "")
class KIVIPrdHandleImpactsOnReference : public virtual KIVBaseUnknown {
 public:
  /// Renames the publication `oldName`, also in the paths that end at it.
  virtual HRESULT RenamePublication(KIVUnicodeString oldName, KIVUnicodeString newName) = 0;
};
