#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVMathTransformation;

/// An object that stands for another one, at another position.
KIV_INTERFACE(KIVIAccessReferenceObject, "")
class KIVIAccessReferenceObject : public virtual KIVBaseUnknown {
 public:
  /// The object that it stands for; E_FAIL and empty when that no longer exists.
  virtual HRESULT GetReferenceObject(KIVBaseUnknown_var& object) = 0;
  /// The transformation from the position of that object to the position of this one.
  virtual KIVMathTransformation GetTransformation() = 0;
};

/// Makes an object that stands for an element of a shape, moved by `transformation`. It answers
/// `KIVIAccessReferenceObject`. Empty when `geometry` is no such element (a kind of "KIVGeometry").
KIVBaseUnknown_var GetInstance(KIVBaseUnknown* geometry,
                               const KIVMathTransformation& transformation);
