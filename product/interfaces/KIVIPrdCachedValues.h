#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIValue)
class KIVPrdParmsCachedValues;

/// Named values that an instance answers while its reference is not loaded, such as the part
/// number. Each carries a flag of the caller's choice; a `flag` pointer may be null.
KIV_INTERFACE(KIVIPrdCachedValues, "")
class KIVIPrdCachedValues : public virtual KIVBaseUnknown {
 public:
  /// Adds a value. S_FALSE when there is one of this name already, which stays. E_INVALIDARG for a
  /// null value.
  virtual HRESULT Add(const KIVUnicodeString& name, KIVIValue* value, int flag) = 0;

  virtual HRESULT GetCount(int& count) = 0;

  /// The value of this name. S_FALSE, and the outputs untouched, when there is none.
  virtual HRESULT GetItem(const KIVUnicodeString& name, KIVIValue_var& value, int* flag) = 0;

  /// The value at this position, from 1. S_FALSE beyond the count.
  virtual HRESULT GetItemByIndex(long index, KIVUnicodeString& name, KIVIValue_var& value,
                                 int* flag) = 0;

  /// Removes the value of this name. S_FALSE when there is none.
  virtual HRESULT Remove(const KIVUnicodeString& name) = 0;

  /// Removes the values with this flag; 0 removes all.
  virtual HRESULT RemoveAll(long flag) = 0;

  /// The object that stores the values, for code that visits them as parameters.
  virtual HRESULT GetCachedValues(KIVPrdParmsCachedValues*& cache) = 0;
};
