#pragma once

#include <initializer_list>

#include "platform/system/KIVError.h"

KIV_DECLARE(KIVIProduct)
KIV_DECLARE(KIVISpecObject)

inline constexpr const char* kPrdErrorCatalog = "KIVProductErrorCatalog";

/// An error of the module's catalog, with the parameters of its first and of its second line.
template <class Kind = KIVInternalError>
KIV_var<Kind> PrdNewError(const char* key, std::initializer_list<KIVUnicodeString> request = {},
                          std::initializer_list<KIVUnicodeString> diagnostic = {}) {
  const KIV_var<Kind> error = KIVNew<Kind>(key, kPrdErrorCatalog);
  error->SetNLSRequestParams(static_cast<int>(request.size()), request.begin());
  error->SetNLSDiagnosticParams(static_cast<int>(diagnostic.size()), diagnostic.begin());
  return error;
}

/// E_FAIL, without an older error that could be taken for its reason.
inline HRESULT PrdFailure() { return KIVError::GetReturn(KIVReturnFailure); }

/// The code, with this error of the module's catalog pending as its reason.
HRESULT PrdRefuse(const char* key, std::initializer_list<KIVUnicodeString> request = {},
                  HRESULT code = E_FAIL);

/// Adds an error of the module's catalog to those that the session lists for an open.
void PrdReportLoadError(const char* key, const KIVUnicodeString& parameter);

/// Tells the user of an error of that catalog, of a KIVErrorType, about an object, which may be
/// null. The same message is told once.
void PrdReportError(KIVBaseUnknown* object, int type, const char* key,
                    std::initializer_list<KIVUnicodeString> request = {});

/// After the edit of a parameter of the feature was taken back: tells the user which value stays.
/// `key` is that of the message; its title has the same with "Hd".
void PrdTellOfRefusedEdit(const KIVISpecObject_var& feature, const KIVUnicodeString& kept,
                          const KIVString& key);

/// Whether data management forbids the command on this component. If so, the user is shown why.
bool PrdIsCommandForbidden(const KIVIProduct_var& product, const KIVUnicodeString& command);

/// The message of this key in the catalog "PRDWorkshop"; empty when there is none.
KIVUnicodeString PrdGetSearchMsg(const KIVString& key);
