#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)

/// Writes one document type in one format, for KIVDocumentServices::SaveAs. Registered on the late
/// type "<document type>_<format>": "KIVProduct_txt".
KIV_INTERFACE(KIVIExportTypeManager, "")
class KIVIExportTypeManager : public virtual KIVBaseUnknown {
 public:
  virtual HRESULT ExportData(KIVDocument* document, KIVUnicodeString path) = 0;
  /// The same from the path of a document.
  virtual HRESULT ExportData(KIVUnicodeString source, KIVUnicodeString target) = 0;
};
