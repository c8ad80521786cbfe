// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/clipboard/KIVPrdCCPLocalDataProvider.h"
#include "product/clipboard/KIVPrdCopyServices.h"
#include "product/clipboard/KIVPrdDocumentStateSaver.h"
#include "product/clipboard/KIVPrdWX4CCPService.h"

// Each HRESULT method below answers E_NOTIMPL without reading its arguments or writing an output,
// so a caller has to test the result before it uses anything it passed in to be filled.
KIV_DEFINE_CLASS(KIVPrdCCPLocalDataProvider, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdCCPProvider, KIVPrdCCPLocalDataProvider)

HRESULT KIVPrdCCPLocalDataProvider::SharedProvider(KIVPrdCCPLocalDataProvider*&) {
  // The reference is not assigned: a pointer that the caller left uninitialised is still
  // uninitialised after this call.
  return E_NOTIMPL;
}

HRESULT KIVPrdCCPLocalDataProvider::PastePosition(const KIVFormat*, const KIVBaseUnknown*,
                                                  const KIVBaseUnknown*) {
  return E_NOTIMPL;
}

// Answers 0 for whatever format, null included, which agrees with OpenCollect, where no collect is
// opened.
unsigned char KIVPrdCCPLocalDataProvider::IsCollectOpen(const KIVFormat*) { return 0; }

// Nothing is written through the int pointer, so a null is accepted and a caller's variable keeps
// its value.
HRESULT KIVPrdCCPLocalDataProvider::OpenCollect(const KIVFormat*, int*) { return E_NOTIMPL; }

HRESULT KIVPrdCCPLocalDataProvider::CloseCollect(const KIVFormat*, int) { return E_NOTIMPL; }

HRESULT KIVPrdCCPLocalDataProvider::ExtractApplicativeData(const KIVFormat*, const KIVBaseUnknown*,
                                                           int) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCCPLocalDataProvider::SetClone(const KIVFormat*, const KIVBaseUnknown*,
                                             const KIVBaseUnknown*, StepEnum) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCCPLocalDataProvider::PasteApplicativeData(const KIVFormat*, const KIVBaseUnknown*,
                                                         const KIVBaseUnknown*) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCCPLocalDataProvider::IsThereARecordForMe(const KIVFormat*, KIVBaseUnknown*,
                                                        StepEnum) {
  return E_NOTIMPL;
}

// None of the references is assigned, so the product passed second is still the one the caller put
// there.
HRESULT KIVPrdCopyServices::DuplicateRootProductDocument(const KIVIProduct_var&, KIVIProduct_var&,
                                                         const KIVIContainer_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCopyServices::PrdCopyGraphicProperties(KIVIProduct*, KIVIProduct*, int,
                                                     unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCopyServices::PrdCopyInstanceNameCCP(KIVIProduct_var&, KIVIProduct_var&,
                                                   KIVIProduct_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCopyServices::PrdCopyPositionForCCP(KIVIProduct_var&, KIVIProduct_var&,
                                                  KIVIProduct_var&) {
  return E_NOTIMPL;
}

// The body takes nothing from the document and accepts a null pointer; the defaulted destructor
// does no work of its own with it either.
KIVPrdDocumentStateSaver::KIVPrdDocumentStateSaver(KIVDocument*) {}

KIVPrdDocumentStateSaver::~KIVPrdDocumentStateSaver() = default;

// Answers 0 without touching the document, so its containers stay as they are.
int KIVPrdDocumentStateSaver::ReleaseEnvironmentContainers(KIVDocument*) { return 0; }

// Answers 0 at each call and asks no setting.
unsigned char KIVPrdWX4CCPService::EnableWX4_CCP_PS() { return 0; }

HRESULT KIVPrdWX4CCPService::PrdCopyInstanceName_CCP(KIVIProduct_var&, KIVIProduct_var&,
                                                     KIVIProduct_var&) {
  return E_NOTIMPL;
}
