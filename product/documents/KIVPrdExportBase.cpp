#include "product/documents/KIVPrdExportBase.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIUnload.h"

KIV_DEFINE_CLASS(KIVPrdExportBase, KIVBaseUnknown, KIVCodeExtension)

HRESULT KIVPrdExportBase::ExportData(KIVUnicodeString source, KIVUnicodeString target) {
  KIVDocument* document = nullptr;
  const HRESULT opened = KIVDocumentServices::Open(source, document);
  if (FAILED(opened)) return E_FAIL;
  const HRESULT result = ExportData(document, target);
  if (opened == S_OK) (void)KIVUnloadAfterReading(document);
  return result;
}
