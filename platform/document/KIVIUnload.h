#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVDocument)

/// Takes a document out of the session while others still point at it. Answered by every document
/// but the clipboard.
KIV_INTERFACE(KIVIUnload, "")
class KIVIUnload : public virtual KIVBaseUnknown {
 public:
  /// Unloads the document. Afterwards each of its objects is a null object, links to it are
  /// unresolved, and the undo steps that reached into it are gone. Unsaved changes are lost without
  /// a question, and no KIVSession::UNLOAD event is sent. E_FAIL, and no change, for a locked
  /// document.
  virtual HRESULT Unload() = 0;
};

/// Unloads a document that a program has only opened to read it. After an unload by the user,
/// reading a link does not load the document again; after this one, it does as before.
HRESULT KIVUnloadAfterReading(KIVDocument* document);
