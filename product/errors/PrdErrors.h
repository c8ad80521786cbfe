#pragma once

#include <initializer_list>

#include "platform/system/KIVError.h"

KIV_DECLARE(KIVIProduct)
KIV_DECLARE(KIVISpecObject)

inline constexpr const char* kPrdErrorCatalog = "KIVProductErrorCatalog";

/// Makes an error of the module's catalog, with parameters for the first and the second line of its
/// message.
template <class Kind = KIVInternalError>
KIV_var<Kind> PrdNewError(const char* key, std::initializer_list<KIVUnicodeString> request = {},
                          std::initializer_list<KIVUnicodeString> diagnostic = {}) {
  const KIV_var<Kind> error = KIVNew<Kind>(key, kPrdErrorCatalog);
  error->SetNLSRequestParams(static_cast<int>(request.size()), request.begin());
  error->SetNLSDiagnosticParams(static_cast<int>(diagnostic.size()), diagnostic.begin());
  return error;
}

/// Returns E_FAIL, and removes any pending error, which could be taken for the reason.
inline HRESULT PrdFailure() { return KIVError::GetReturn(KIVReturnFailure); }

/// Returns `code`, and leaves the error `key` of the module's catalog pending as the reason.
HRESULT PrdRefuse(const char* key, std::initializer_list<KIVUnicodeString> request = {},
                  HRESULT code = E_FAIL);

/// As PrdRefuse, with the name of the component as /P1 of the message. When the component is gone,
/// that is the reason.
HRESULT PrdRefuseNaming(const KIVIProduct_var& component, const char* key, HRESULT code = E_FAIL);

/// As PrdRefuse, for what a product lacks or cannot take: /P1 of the message is `name`, and /P2 the
/// product. While its reference is not loaded, nobody can tell, and that is the reason.
HRESULT PrdRefuseOn(const KIVIProduct_var& product, const char* key, const KIVUnicodeString& name,
                    HRESULT code = E_FAIL);

/// An open has met this error of the module's catalog. Adds it to the errors that the session lists
/// for the open.
void PrdReportLoadError(const char* key, const KIVUnicodeString& parameter);

/// Tells the user of an error of the module's catalog, unless the user was told the same message
/// before. `type` is a KIVErrorType. `object` gives the name that is shown, and may be null.
void PrdReportError(KIVBaseUnknown* object, int type, const char* key,
                    std::initializer_list<KIVUnicodeString> request = {});

/// The user has edited a parameter of the feature, and the edit was taken back. Tells the user
/// which value the parameter keeps. `key` is that of the message; the title of the message has the
/// same key with "Hd".
void PrdTellOfRefusedEdit(const KIVISpecObject_var& feature, const KIVUnicodeString& kept,
                          const KIVString& key);

/// Why data management forbids the command on this component, as a warning; empty when it does not.
KIVError_var PrdObjectionToCommand(const KIVIProduct_var& product, const KIVUnicodeString& command);

/// E_FAIL, with the reason, when there is a PrdObjectionToCommand. The user is then told at once.
HRESULT PrdCheckCommand(const KIVIProduct_var& product, const KIVUnicodeString& command);

/// The message of this key in the catalog "PRDWorkshop"; empty when the catalog lacks it.
KIVUnicodeString PrdGetSearchMsg(const KIVString& key);
