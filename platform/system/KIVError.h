#pragma once

#include <exception>

#include "platform/system/KIVAssert.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVError)
KIV_DECLARE(KIVInputError)
KIV_DECLARE(KIVInternalError)
KIV_DECLARE(KIVNullHandleError)
KIV_DECLARE(KIVSaveLoadError)

enum KIVErrorType {
  KIVErrorTypeError = 1,
  KIVErrorTypeSevere = 2,
  KIVErrorTypeWarning = 3,
  KIVErrorTypeInformation = 4  ///< May be tolerated.
};

/// What KIVError::GetReturn reports.
enum KIVReturnKind { KIVReturnFailure = 0, KIVReturnSuccess = 1, KIVReturnError = 2 };

/// An error for the user to read: the key of a message in a catalog, with its parameters. It is
/// either thrown (raise) or left as the last error beside a failure code. Kinds are told apart with
/// IsAKindOf or dynamic_cast.
class KIVError : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVError)

 public:
  KIVError(const char* key, const char* catalog);
  explicit KIVError(unsigned id, const char* key = nullptr, const char* catalog = nullptr);
  KIVError(const KIVError&) = default;

  /// The parameters of the message, and those of its second line.
  void SetNLSRequestParams(int count, const KIVUnicodeString* texts);
  void SetNLSDiagnosticParams(int count, const KIVUnicodeString* texts);
  void SetNLSRequestParams(const KIVListValKIVUnicodeString& texts) { m_request = texts; }
  void SetNLSDiagnosticParams(const KIVListValKIVUnicodeString& texts) { m_diagnostic = texts; }
  const KIVListValKIVUnicodeString& GetNLSRequestParams() const { return m_request; }
  const KIVListValKIVUnicodeString& GetNLSDiagnosticParams() const { return m_diagnostic; }

  /// A KIVErrorType; KIVErrorTypeError until set.
  void SetInformationOnErrorType(int type) { m_type = type; }
  int GetInformationOnErrorType() const { return m_type; }

  /// The message with its parameters filled in. When the catalog lacks it: catalog, key and all
  /// parameters, so that different errors still read differently.
  KIVUnicodeString GetNLSMessage() const;
  KIVString GetMsgId() const { return m_key; }
  KIVString GetMsgCatalog() const { return m_catalog; }
  unsigned GetId() const { return m_id; }

  /// Throws a KIVThrownError with a copy of this error, of the same kind. The caller's reference
  /// stays the caller's: raise a local variable or through a handle, never a bare `new`.
  [[noreturn]] virtual void raise();
  /// A new error of the same kind. A derived class that does not override this is shared with the
  /// exception instead of copied, and so must not be raised as a local variable.
  virtual KIVError* CloneSelf() const;
  /// Built-in messages of a class of errors; here none.
  virtual const void* GetErrorTable(int& count) const;
  /// Gives the error another key and number.
  virtual KIVError& Setup(const char* key, int id);

  // The last error. One may be pending, with the failure code it was set under.

  /// The code to return for a KIVReturnKind. KIVReturnFailure is E_FAIL and leaves nothing pending;
  /// KIVReturnError is KIVSetLastError. An operation whose callers ask for the last error leaves
  /// every failing path through here, or an older error would answer for it.
  static HRESULT GetReturn(int kind, KIVError* error = nullptr, KIVBaseUnknown* about = nullptr,
                           const char* file = nullptr, int line = 0);
  /// Takes its own reference on the error, which must not be a local variable, drops the former
  /// one and returns `code`.
  static HRESULT KIVSetLastError(KIVError* error, KIVBaseUnknown* about = nullptr,
                                 HRESULT code = E_FAIL);
  /// Takes the pending error out when it was set under this failure code; else empty. Ask before
  /// the next call that may fail.
  static KIVError_var KIVGetLastError(HRESULT code, void* = nullptr);
  static void KIVCleanLastError();

 private:
  KIVString m_key;
  KIVString m_catalog;
  KIVListValKIVUnicodeString m_request;
  KIVListValKIVUnicodeString m_diagnostic;
  unsigned m_id = 0;
  int m_type = KIVErrorTypeError;
};

/// Caused by the user.
class KIVInputError : public KIVError {
  KIV_CLASS(KIVInputError)

 public:
  using KIVError::KIVError;
  KIVError* CloneSelf() const override;
};

/// Caused by the program.
class KIVInternalError : public KIVError {
  KIV_CLASS(KIVInternalError)

 public:
  using KIVError::KIVError;
  KIVError* CloneSelf() const override;
};

/// An empty handle was used.
class KIVNullHandleError : public KIVError {
  KIV_CLASS(KIVNullHandleError)

 public:
  using KIVError::KIVError;
  KIVError* CloneSelf() const override;
};

/// A document could not be read or written.
class KIVSaveLoadError : public KIVError {
  KIV_CLASS(KIVSaveLoadError)

 public:
  /// `severity` is a KIVErrorType, or 0 for an ordinary error.
  KIVSaveLoadError(int severity, const char* key, const char* catalog);
  KIVError* CloneSelf() const override;
};

/// How every KIVError travels when it is thrown: catch this, never a KIVError itself.
class KIVThrownError : public std::exception {
 public:
  /// Takes its own reference.
  explicit KIVThrownError(KIVError* error);

  /// Borrowed: lives as long as the exception. Never null.
  KIVError* Error() const { return m_error; }
  /// The error's message.
  const char* what() const noexcept override;

 private:
  KIVError_var m_error;
  KIVUnicodeString m_message;
};
