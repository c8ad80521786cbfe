/*
 * Narrows a list of document ids to those whose "cgr" file the cache does not have, and hands only
 * these to FillCache. The lookup is virtual, so a derived class can change how the file is found.
 */
#include "product/loading/KIVPrdVisualizationModeAdapter.h"

#include "platform/document/KIVIDocId.h"
#include "platform/representation/KIVPrdRepServices.h"

KIV_DEFINE_CLASS(KIVPrdVisualizationModeAdapter, KIVBaseUnknown, KIVDataExtension)

HRESULT KIVPrdVisualizationModeAdapter::Activate(const KIVListValKIVBaseUnknown_var& docIds) {
  return FillCache(Filter(docIds));
}

HRESULT KIVPrdVisualizationModeAdapter::LookUp(KIVIDocId* docId, char*& path, bool produce) {
  return KIVPrdRepServices::SeekInCache(docId, "cgr", path, produce, docId->GetIdentifier(),
                                        nullptr);
}

KIVListValKIVBaseUnknown_var KIVPrdVisualizationModeAdapter::Filter(
    const KIVListValKIVBaseUnknown_var& docIds) {
  KIVListValKIVBaseUnknown_var missing;
  for (const KIVIDocId_var id : docIds) {
    if (!id) continue;
    char* path = nullptr;
    // A null path alone is not enough: a document answered with E_NOINTERFACE is left out too.
    if (LookUp(id, path, /*produce=*/false) != E_NOINTERFACE && !path) missing.Append(id);
    delete[] path;
  }
  return missing;
}
