#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVMathTransformation;

/// An object that stands for another one, seen somewhere else.
KIV_INTERFACE(KIVIAccessReferenceObject, "")
class KIVIAccessReferenceObject : public virtual KIVBaseUnknown {
 public:
  /// The object behind it; E_FAIL and empty once that is gone.
  virtual HRESULT GetReferenceObject(KIVBaseUnknown_var& object) = 0;
  /// Takes the object behind it to where it is seen.
  virtual KIVMathTransformation GetTransformation() = 0;
};

/// An element of a shape (a kind of "KIVGeometry") seen under a transformation; the answer has
/// `KIVIAccessReferenceObject`. Empty for anything else.
KIVBaseUnknown_var GetInstance(KIVBaseUnknown* geometry,
                               const KIVMathTransformation& transformation);
