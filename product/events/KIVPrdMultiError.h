#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVError.h"

KIV_DECLARE(KIVPrdMultiError)

/// An input error with a chain of earlier ones, so that an operation can report all its problems
/// together.
class KIVPrdMultiError : public KIVInputError {
  KIV_CLASS(KIVPrdMultiError)

 public:
  explicit KIVPrdMultiError(unsigned int number);
  KIVPrdMultiError(unsigned int number, const char* key, const char* catalog);
  KIVPrdMultiError(const char* key, const char* catalog);
  KIVPrdMultiError(const char* key, const char* catalog, KIVError* previous);
  explicit KIVPrdMultiError(KIVPrdMultiError* other);
  explicit KIVPrdMultiError(KIVInputError* other);

  /// With a reference; null at the end of the chain.
  KIVError* GetPreviousError();

  void SetPreviousError(KIVError* error);

  /// Hangs the error behind the last multi-error of the chain. A plain error that stood there is
  /// replaced.
  void Append(KIVError* error);

  KIVPrdMultiError& Setup(const char* key, int number);
};
