#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// One link to another document. Each function may fail when the answer is not known.
KIV_INTERFACE(KIVIExternalLink, "")
class KIVIExternalLink : public virtual KIVBaseUnknown {
 public:
  /// The linked document, which answers KIVIDocRoots, when it is in session. Loads nothing.
  virtual KIVBaseUnknown_var GetPointedObject() = 0;
  virtual HRESULT GetLinkType(KIVUnicodeString& type) = 0;
  /// 1 while the linked document is in session, else 0.
  virtual HRESULT GetLinkState(int& state) = 0;
};
