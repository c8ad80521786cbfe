#pragma once

#include "platform/document/KIVIExportTypeManager.h"

/// Base of the exports of a product document. A derived class only writes a document that is open.
class KIVPrdExportBase : public KIVIExportTypeManager {
  KIV_CLASS(KIVPrdExportBase)

 public:
  using KIVIExportTypeManager::ExportData;

  /// Opens the document, exports it and closes it. A document that was open before stays open.
  HRESULT ExportData(KIVUnicodeString source, KIVUnicodeString target) override;
};
