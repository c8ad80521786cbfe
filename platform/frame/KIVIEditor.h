#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVFrmEditor;

/// Answered by every document.
KIV_INTERFACE(KIVIEditor, "")
class KIVIEditor : public virtual KIVBaseUnknown {
 public:
  /// The document's editor, borrowed and made when there is none. To find an existing one, use
  /// KIVAfrGetEditorFromDocument.
  virtual KIVFrmEditor* GetEditor() = 0;
};
