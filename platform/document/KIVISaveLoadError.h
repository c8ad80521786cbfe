#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVError)

/// What went wrong in opens and saves, also in those that succeeded as a whole. Answered by the
/// session.
KIV_INTERFACE(KIVISaveLoadError, "")
class KIVISaveLoadError : public virtual KIVBaseUnknown {
 public:
  /// Appends the error and takes a reference of its own, unless the list has one with the same
  /// message already.
  virtual void AddError(KIVError* error) = 0;
  virtual int GetCount() = 0;
  /// The error at a position from 1. Borrowed; null outside the list.
  virtual KIVError* GetError(int position) = 0;
  /// Empties the list. Called by the program that has shown the errors to the user. What is met
  /// again after that is listed again.
  virtual void Clear() = 0;
};
