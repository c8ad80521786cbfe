#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVDocument)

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

/// Unloads a document that was only opened to be read. The user has not unloaded it, so a look at a
/// link may load it again where that was so before.
HRESULT KIVUnloadAfterReading(KIVDocument* document);
