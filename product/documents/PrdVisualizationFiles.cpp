/*
 * Finds which documents lack a file in the visualization cache, has the cache make them in one go,
 * and draws products from what exists. PrdLacksVisualizationFile is asked twice on the way: first
 * to choose the documents, then to tell which of them succeeded.
 */
#include "product/documents/PrdVisualizationFiles.h"

#include <filesystem>
#include <memory>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIDocId.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/system/KIVFiles.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIPrdVisualizationMode.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdServices.h"
#include "product/model/PrdBags.h"
#include "product/settings/KIVPrdSettings.h"

bool PrdLacksVisualizationFile(const KIVIDocId_var& document) {
  char* path = nullptr;
  const HRESULT result = KIVPrdRepServices::SeekInCache(document, "cgr", path, /*produce=*/0,
                                                        document->GetIdentifier(), nullptr);
  const std::unique_ptr<char[]> found(path);
  // E_NOINTERFACE without a path does not count as lacking, so such a document is not sent to the
  // cache.
  return !found && result != E_NOINTERFACE;
}

HRESULT PrdMakeVisualizationFiles(const KIVListValKIVBaseUnknown_var& documents,
                                  KIVListValKIVBaseUnknown_var& made) {
  const KIVIPrdVisualizationMode_var cache =
      KIVPrdSettings::IsCacheOn() > 0 ? KIVPrdSettings::GetVisualizationMode() : nullptr;
  if (!cache) return S_OK;
  KIVListValKIVBaseUnknown_var shown = documents, missing;
  shown.RemoveDuplicates();  // several assemblies can list the same part
  for (const KIVIDocId_var id : shown) {
    if (!id || KIVDocumentServices::GetDocumentInSession(id.Get())) continue;
    // Takes the error of the file check, which would throw otherwise; a failed check counts as no
    // file.
    std::error_code isNone;
    if (PrdLacksVisualizationFile(id) &&
        std::filesystem::is_regular_file(KIVToPath(id->GetIdentifier()), isNone)) {
      missing.Append(id);
    }
  }
  if (missing.IsEmpty()) return S_OK;

  (void)cache->FillCache(missing);  // its result only tells of the last document
  HRESULT result = S_OK;
  for (const KIVIDocId_var id : missing) {
    if (KIVDocumentServices::GetDocumentInSession(id.Get()) || !PrdLacksVisualizationFile(id)) {
      made.Append(id);
    } else {
      // The loop goes on, so that `made` is complete. With several failures, the result is that of
      // the last one.
      result = PrdRefuse("ProductERR_917", {id->GetIdentifier()});
    }
  }
  return result;
}

void PrdDrawVisualizationFiles(const KIVIProduct_var& product) {
  KIVListValKIVBaseUnknown_var all;
  KIVPrdServices::GetAllChildrenFromPrd(product, all);
  for (const KIVBaseUnknown_var& each : all) {
    if (const KIVIPrdRepresentation_var active = PrdActiveRepOf(each)) (void)active->Visualize();
  }
}
