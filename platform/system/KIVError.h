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
  KIVErrorTypeInformation = 4  ///< The caller may go on.
};

/// What to report to KIVError::GetReturn.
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
  /// The built-in messages of a class of errors; the base class has none.
  virtual const void* GetErrorTable(int& count) const;
  /// Gives the error another key and number.
  virtual KIVError& Setup(const char* key, int id);

  // The last error. At most one error is pending, together with the failure code under which it was
  // set.

  /// Returns the code for a KIVReturnKind. KIVReturnFailure gives E_FAIL and leaves no error
  /// pending; KIVReturnError does what KIVSetLastError does. Where callers ask for the last error,
  /// an operation returns every failure through this function; otherwise they would get an older
  /// error.
  static HRESULT GetReturn(int kind, KIVError* error = nullptr, KIVBaseUnknown* about = nullptr,
                           const char* file = nullptr, int line = 0);
  /// Makes `error` the pending one, in place of an earlier one, and returns `code`. Takes a
  /// reference of its own, so the error must not be a local variable.
  static HRESULT KIVSetLastError(KIVError* error, KIVBaseUnknown* about = nullptr,
                                 HRESULT code = E_FAIL);
  /// Takes the pending error away and returns it, when it was set under this failure code; else
  /// returns an empty handle. Call it before the next call that may fail.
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

/// An error that the user has caused.
class KIVInputError : public KIVError {
  KIV_CLASS(KIVInputError)

 public:
  using KIVError::KIVError;
  KIVError* CloneSelf() const override;
};

/// An error that the program has caused.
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
  /// Takes a reference on the error.
  explicit KIVThrownError(KIVError* error);

  /// The error, never null. Borrowed: it lives as long as the exception.
  KIVError* Error() const { return m_error; }
  /// The error's message.
  const char* what() const noexcept override;

 private:
  KIVError_var m_error;
  KIVUnicodeString m_message;
};
