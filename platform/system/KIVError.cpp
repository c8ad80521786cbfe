/*
 * Turns errors into text, throws them, and keeps the last one. The text is built on demand from
 * key, catalog and parameters. An error then takes one of two ways: raise wraps it in a
 * KIVThrownError, or KIVSetLastError leaves it in session state beside a failure code, where
 * KIVGetLastError hands it out once to a caller with the same code. KIVLastErrorScope and
 * KIVMoveLastErrorTo work on that same pair.
 */
#include "platform/system/KIVError.h"

#include <typeinfo>

#include "platform/system/KIVFiles.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVMsgCatalog.h"
#include "platform/system/KIVSessionState.h"

KIV_DEFINE_CLASS(KIVError, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIVInputError, KIVError, KIVImplementation)
KIV_DEFINE_CLASS(KIVInternalError, KIVError, KIVImplementation)
KIV_DEFINE_CLASS(KIVNullHandleError, KIVError, KIVImplementation)
KIV_DEFINE_CLASS(KIVSaveLoadError, KIVError, KIVImplementation)

namespace {

struct LastError {
  KIVError_var error;
  HRESULT code = S_OK;
};

KIVListValKIVUnicodeString ListOf(int count, const KIVUnicodeString* texts) {
  KIVListValKIVUnicodeString list;
  // A null array gives an empty list, whatever the count says.
  for (int i = 0; texts && i < count; ++i) list.Append(texts[i]);
  return list;
}

/// The message with its parameters; empty when the catalog lacks the key.
KIVUnicodeString Message(const KIVString& catalog, const KIVString& key,
                         const KIVListValKIVUnicodeString& parameters) {
  return KIVMsgCatalog::BuildMessage(catalog.c_str(), key.c_str(), parameters.begin(),
                                     parameters.Size());
}

}  // namespace

KIVError::KIVError(const char* key, const char* catalog) : KIVError(0, key, catalog) {}

KIVError::KIVError(unsigned id, const char* key, const char* catalog)
    : m_key(key ? key : ""), m_catalog(catalog ? catalog : ""), m_id(id) {}

void KIVError::SetNLSRequestParams(int count, const KIVUnicodeString* texts) {
  m_request = ListOf(count, texts);
}

void KIVError::SetNLSDiagnosticParams(int count, const KIVUnicodeString* texts) {
  m_diagnostic = ListOf(count, texts);
}

KIVUnicodeString KIVError::GetNLSMessage() const {
  if (!m_catalog.empty() && !m_key.empty()) {
    if (const KIVUnicodeString request = Message(m_catalog, m_key, m_request); !request.IsEmpty()) {
      const KIVUnicodeString diagnostic = Message(m_catalog, m_key + ".Diagnostic", m_diagnostic);
      return diagnostic.IsEmpty() ? request : request + "\n" + diagnostic;
    }
  }

  // Catalog "Cat", key "Key" and one parameter "x" give "Cat: Key, x"; without catalog, key and
  // parameters, number 7 gives "Error 7".
  KIVUnicodeString text = m_catalog.empty() ? "" : m_catalog + ": ";
  text += m_key.empty() ? "Error " + std::to_string(m_id) : m_key;
  for (const auto* parameters : {&m_request, &m_diagnostic}) {
    for (const KIVUnicodeString& parameter : *parameters) text += ", " + parameter;
  }
  // As when a program is shipped with the libraries alone.
  std::error_code error;
  if (const auto data = KIVGetDataFolder(); !std::filesystem::exists(data, error)) {
    text += "\nThe folder " + KIVFromPath(data) + " is missing. It belongs to the installation.";
  }
  return text;
}

void KIVError::raise() {
  const auto copy = KIVError_var::Adopt(CloneSelf());
  KIVError* const clone = copy;
  // The types differ when a derived class has not overridden CloneSelf, since the clone is then
  // only of a base class. Throwing it would lose the kind, so the object itself is thrown and
  // shared.
  throw KIVThrownError(clone && typeid(*clone) == typeid(*this) ? clone : this);
}

KIVError* KIVError::CloneSelf() const { return new KIVError(*this); }

const void* KIVError::GetErrorTable(int& count) const {
  count = 0;
  return nullptr;
}

KIVError& KIVError::Setup(const char* key, int id) {
  m_key = key ? key : "";
  m_id = static_cast<unsigned>(id);
  return *this;
}

HRESULT KIVError::GetReturn(int kind, KIVError* error, KIVBaseUnknown* about, const char*, int) {
  if (kind == KIVReturnSuccess) return S_OK;
  // Every kind but KIVReturnError stores a null error, which also drops an older one that a caller
  // might take for this failure's.
  return KIVSetLastError(kind == KIVReturnError ? error : nullptr, about);
}

HRESULT KIVError::KIVSetLastError(KIVError* error, KIVBaseUnknown*, HRESULT code) {
  KIVSessionState<LastError>() = {error, code};
  return code;
}

KIVError_var KIVError::KIVGetLastError(HRESULT code, void*) {
  LastError& last = KIVSessionState<LastError>();
  if (SUCCEEDED(code) || code != last.code) return {};
  // Only the error is moved out; the code stays, so a second request under it finds an empty
  // handle.
  return std::move(last.error);
}

void KIVError::KIVCleanLastError() { KIVSessionState<LastError>() = {}; }

// Takes the pending pair out of the session, so that code inside the scope starts with no error
// and S_OK. The destructor puts the pair back over whatever was set meanwhile.
KIVLastErrorScope::KIVLastErrorScope()
    : m_error(std::move(KIVSessionState<LastError>().error)),
      m_code(std::exchange(KIVSessionState<LastError>().code, S_OK)) {}

KIVLastErrorScope::~KIVLastErrorScope() {
  LastError& last = KIVSessionState<LastError>();
  last.error = std::move(m_error);
  last.code = m_code;
}

bool KIVMoveLastErrorTo(HRESULT code) {
  LastError& last = KIVSessionState<LastError>();
  // The pending error can from now on be fetched only with this code, no longer with the one it
  // was set under.
  last.code = code;
  return last.error != nullptr;
}

KIVError* KIVInputError::CloneSelf() const { return new KIVInputError(*this); }

KIVError* KIVInternalError::CloneSelf() const { return new KIVInternalError(*this); }

KIVError* KIVNullHandleError::CloneSelf() const { return new KIVNullHandleError(*this); }

KIVSaveLoadError::KIVSaveLoadError(int severity, const char* key, const char* catalog)
    : KIVError(key, catalog) {
  if (severity != 0) SetInformationOnErrorType(severity);
}

KIVError* KIVSaveLoadError::CloneSelf() const { return new KIVSaveLoadError(*this); }

KIVThrownError::KIVThrownError(KIVError* error)
    : m_error(error), m_message(m_error->GetNLSMessage()) {}

const char* KIVThrownError::what() const noexcept { return m_message.ConvertToChar(); }

void kiv_detail::ThrowNullHandle() {
  throw KIVThrownError(KIVNew<KIVNullHandleError>("An empty handle was used", nullptr));
}
