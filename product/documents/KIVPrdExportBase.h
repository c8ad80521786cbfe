#pragma once

#include "platform/document/KIVIExportTypeManager.h"

/// Base of the exports of a product document, which only have to write one that is open.
class KIVPrdExportBase : public KIVIExportTypeManager {
  KIV_CLASS(KIVPrdExportBase)

 public:
  using KIVIExportTypeManager::ExportData;

  /// Opens the source for the time of the export; one that was open already stays so.
  HRESULT ExportData(KIVUnicodeString source, KIVUnicodeString target) override;
};
