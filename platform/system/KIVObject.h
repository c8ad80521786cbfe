#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVObject)

/// An empty component that answers whatever is registered for its late type.
class KIVObject : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVObject)

 public:
  explicit KIVObject(const char* lateType, const char* superType = nullptr);
};

/// The factory of a late type whose objects are more than a KIVObject.
KIV_INTERFACE(KIVICreateInstance, "")
class KIVICreateInstance : public virtual KIVBaseUnknown {
 public:
  /// Writes a new object, **as a KIVBaseUnknown pointer**, with one reference.
  virtual HRESULT CreateInstance(void** out) = 0;
};

/// Makes an object of the late type, through its KIVICreateInstance when it has one and else as a
/// KIVObject, and asks it for the interface. E_FAIL for an unknown type, E_NOINTERFACE when the
/// object does not answer; `out` is then null.
HRESULT KIVInstantiateComponent(const char* lateType, const IID& iid, void** out);

/// The same into a handle, which is empty on failure.
template <class I>
KIV_var<I> KIVInstantiate(const char* lateType) {
  KIVBaseUnknown_var object;
  if (FAILED(KIVInstantiateComponent(lateType, IID_KIVBaseUnknown, object.OutVoid()))) return {};
  return object;
}
