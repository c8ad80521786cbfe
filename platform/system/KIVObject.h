#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVObject)

/// A component without data. It answers the interfaces that are registered for its late type.
class KIVObject : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVObject)

 public:
  explicit KIVObject(const char* lateType, const char* superType = nullptr);
};

/// Makes the objects of a late type that are more than a KIVObject. The late type answers it.
KIV_INTERFACE(KIVICreateInstance, "")
class KIVICreateInstance : public virtual KIVBaseUnknown {
 public:
  /// Writes a new object to `out`, **as a KIVBaseUnknown pointer**, with one reference.
  virtual HRESULT CreateInstance(void** out) = 0;
};

/// Makes an object of the late type and gives its interface `iid`. The object comes from the
/// KIVICreateInstance of the late type; when there is none, it is a KIVObject. E_FAIL for an
/// unknown type, E_NOINTERFACE when the object does not answer; `out` is then null.
HRESULT KIVInstantiateComponent(const char* lateType, const IID& iid, void** out);

/// KIVInstantiateComponent with a handle as result, which is empty on failure.
template <class I>
KIV_var<I> KIVInstantiate(const char* lateType) {
  KIVBaseUnknown_var object;
  if (FAILED(KIVInstantiateComponent(lateType, IID_KIVBaseUnknown, object.OutVoid()))) return {};
  return object;
}
