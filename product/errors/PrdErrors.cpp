/*
 * Makes errors from the module's catalog and passes them on: as the pending error beside a return
 * code, to a service that reports or lists them, or in a popup. The refusals build on one another:
 * PrdRefuseOn falls back to PrdRefuseNaming, and that to PrdRefuse, when the product cannot supply
 * what the message needs. PrdCheckCommand both shows a popup and leaves the error pending.
 */
#include "product/errors/PrdErrors.h"

#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVISaveLoadError.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVCkeValueServices.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVMsgCatalog.h"
#include "product/errors/KIVPrdErrorPopup.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"

HRESULT KIVPrdPrivateServices::ReportError(KIVBaseUnknown* object, KIVError* error) {
  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  // A repeat is recognised by the message text, not by the error object, so a new error with an
  // equal text is turned away as well.
  if (!error || !reporter || reporter->IsReported(error->GetNLSMessage())) return E_FAIL;
  const KIVIAlias_var alias(object);
  return reporter->Report(alias ? alias->GetAlias() : "", error);
}

void KIVPrdPrivateServices::ReleaseError(HRESULT code) { (void)KIVError::KIVGetLastError(code); }

HRESULT PrdRefuse(const char* key, std::initializer_list<KIVUnicodeString> request, HRESULT code) {
  return KIVError::KIVSetLastError(PrdNewError<KIVInputError>(key, request), nullptr, code);
}

HRESULT PrdRefuseNaming(const KIVIProduct_var& component, const char* key, HRESULT code) {
  // The caller's key gives way to ProductERR_832 here, but the caller's code is kept.
  if (!component || component->IsNull()) return PrdRefuse("ProductERR_832", {}, code);
  KIVUnicodeString name;
  (void)component->GetPrdInstanceName(name);
  return PrdRefuse(key, {name}, code);
}

HRESULT PrdRefuseOn(const KIVIProduct_var& product, const char* key, const KIVUnicodeString& name,
                    HRESULT code) {
  const KIVUnicodeString partNumber = product ? product->GetPartNumber() : "";
  // An empty part number covers two cases that PrdRefuseNaming tells apart: a null product ends in
  // ProductERR_832, an existing one in ProductERR_806 with its instance name.
  return partNumber.IsEmpty() ? PrdRefuseNaming(product, "ProductERR_806", code)
                              : PrdRefuse(key, {name, partNumber}, code);
}

void PrdReportLoadError(const char* key, const KIVUnicodeString& parameter) {
  const auto error = KIVNew<KIVSaveLoadError>(0, key, kPrdErrorCatalog);
  error->SetNLSRequestParams({parameter});
  KIVISaveLoadError_var(KIVSession::GetPtrSession())->AddError(error);
}

void PrdReportError(KIVBaseUnknown* object, int type, const char* key,
                    std::initializer_list<KIVUnicodeString> request) {
  const KIVError_var error = PrdNewError(key, request);
  // Has to come before the report, which passes the error on as it stands.
  error->SetInformationOnErrorType(type);
  (void)KIVPrdPrivateServices::ReportError(object, error);  // fails when it was told before
}

void PrdTellOfRefusedEdit(const KIVISpecObject_var& feature, const KIVUnicodeString& kept,
                          const KIVString& key) {
  KIVCkeValueServices::AddDelayedMessage(
      feature->GetFeatContainer(), kept,
      KIVMsgCatalog::BuildMessage(kPrdErrorCatalog, key.c_str(), &kept, 1),
      KIVMsgCatalog::BuildMessage(kPrdErrorCatalog, (key + "Hd").c_str()), "E");
}

KIVUnicodeString PrdGetSearchMsg(const KIVString& key) {
  return KIVMsgCatalog::BuildMessage("PRDWorkshop", key.c_str());
}

KIVError_var PrdObjectionToCommand(const KIVIProduct_var& product,
                                   const KIVUnicodeString& command) {
  const KIVError_var error = KIVError::KIVGetLastError(KIVWithOwnReason(
      [&] { return KIVPSCmdAvailabilityService::CheckIfRaiseErrorforInstance(product, command); },
      [](HRESULT) { return S_OK; }));  // who gives no reason does not object
  // From this type the popup in PrdCheckCommand takes its warning style and title.
  if (error) error->SetInformationOnErrorType(KIVErrorTypeWarning);
  return error;
}

HRESULT PrdCheckCommand(const KIVIProduct_var& product, const KIVUnicodeString& command) {
  const KIVError_var error = PrdObjectionToCommand(product, command);
  if (!error) return S_OK;
  // The popup takes the message while it is being constructed, so the same error can then be left
  // pending as the reason for the caller.
  new KIVPrdErrorPopup(error.Get());  // the popup deletes itself
  return KIVError::KIVSetLastError(error);
}
