#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"

/// The links that leave a document. Answered by documents.
KIV_INTERFACE(KIVIExternalLinks, "")
class KIVIExternalLinks : public virtual KIVBaseUnknown {
 public:
  /// A new list with one KIVIExternalLink for each linked document.
  virtual HRESULT ListLinks(KIVListValKIVBaseUnknown_var*& links) = 0;
};
