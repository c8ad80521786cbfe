#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVFrmEditor;

/// Gives a document its editor. Every document answers it.
KIV_INTERFACE(KIVIEditor, "")
class KIVIEditor : public virtual KIVBaseUnknown {
 public:
  /// The document's editor, borrowed; made when there is none. To find an existing one, use
  /// KIVAfrGetEditorFromDocument.
  virtual KIVFrmEditor* GetEditor() = 0;
};
