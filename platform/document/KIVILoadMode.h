#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

class KIVDocument;

/// The work mode of a loaded document. It lasts for the session, and is "EditMode" after an open.
/// Answered by "KIVPart" and "KIVShape".
KIV_INTERFACE(KIVILoadMode, "")
class KIVILoadMode : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT GetLoadMode(KIVUnicodeString& mode) = 0;
  virtual HRESULT SetLoadMode(const KIVUnicodeString& mode, int = 0) = 0;
};

/// Whether an open that is still under way has brought the document, so that nobody has worked in
/// its mode yet.
bool KIVIsArriving(const KIVDocument& document);

/// Whether the work mode "BRepMode" is offered. 0 until KIVSetBRepModeActive says otherwise.
int KIVBRepModeActive();
void KIVSetBRepModeActive(int active);
