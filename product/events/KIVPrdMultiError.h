#pragma once

#include "platform/system/KIVError.h"

KIV_DECLARE(KIVPrdMultiError)

/// An input error with a chain of earlier ones, so that an operation can report all its problems
/// together. The chain goes on for as long as the previous error is a multi-error too.
class KIVPrdMultiError : public KIVInputError {
  KIV_CLASS(KIVPrdMultiError)

 public:
  explicit KIVPrdMultiError(unsigned int number);
  KIVPrdMultiError(unsigned int number, const char* key, const char* catalog);
  KIVPrdMultiError(const char* key, const char* catalog);
  KIVPrdMultiError(const char* key, const char* catalog, KIVError* previous);

  /// These two copy the key and catalog of the other error, but not its parameters. The first also
  /// shares its chain of earlier errors. Null gives an error without a message.
  explicit KIVPrdMultiError(KIVPrdMultiError* other);
  explicit KIVPrdMultiError(KIVInputError* other);

  /// The next error in the chain, which the caller has to release; null at the end.
  KIVError* GetPreviousError();

  /// Replaces the whole chain. Keeps a reference, so never pass a local variable.
  void SetPreviousError(KIVError* error);

  /// Appends the error to the end of the chain. A plain error at the end is replaced.
  void Append(KIVError* error);

  /// Copies this error. The copy shares the chain of earlier errors.
  KIVError* CloneSelf() const override;
  KIVPrdMultiError& Setup(const char* key, int number) override;

 private:
  KIVError_var m_previous;
};
