#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)

/// A document that was found and can be opened.
KIV_INTERFACE(KIVIDocDescriptor, "")
class KIVIDocDescriptor : public virtual KIVBaseUnknown {
 public:
  virtual KIVUnicodeString GetTypeName() const = 0;
  /// Opens it; the codes are those of KIVDocumentServices::Open.
  virtual HRESULT GetDocument(KIVDocument*& document) = 0;
};
