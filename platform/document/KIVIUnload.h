#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Takes a document out of the session while others still point at it. Answered by every document
/// but the clipboard.
KIV_INTERFACE(KIVIUnload, "")
class KIVIUnload : public virtual KIVBaseUnknown {
 public:
  /// Afterwards every object of the document is a null object, links to it are unresolved, and the
  /// undo steps that reached into it are gone. Unsaved changes are lost without a question, and no
  /// KIVSession::UNLOAD event is sent. E_FAIL, and no change, for a locked document.
  virtual HRESULT Unload() = 0;
};
