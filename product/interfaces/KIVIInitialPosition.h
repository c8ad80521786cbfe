#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Where a product stood before its first move of this session, as the 12 coefficients of
/// KIVMathTransformation.
KIV_INTERFACE(KIVIInitialPosition, "")
class KIVIInitialPosition : public virtual KIVBaseUnknown {
 public:
  /// Stores the position. E_FAIL when there is one already, which stays.
  virtual HRESULT Store(double* coefficients12) = 0;

  /// The stored position. E_FAIL, and the output untouched, when there is none.
  virtual HRESULT Retrieve(double* coefficients12) = 0;

  /// 1 while a position is stored.
  virtual HRESULT HasMoved(int& moved) = 0;

  /// Forgets the stored position. E_FAIL when there is none.
  virtual HRESULT Delete() = 0;

  /// Always E_FAIL.
  virtual HRESULT Reserved4() = 0;
  virtual HRESULT Reserved5() = 0;
};
