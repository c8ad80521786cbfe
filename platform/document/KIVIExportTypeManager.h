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
  /// Exports the document at the path `source` to the path `target`.
  virtual HRESULT ExportData(KIVUnicodeString source, KIVUnicodeString target) = 0;
};
