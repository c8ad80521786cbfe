/*
 * Creates components by the name of their late type, either as a plain KIVObject or through a
 * factory.
 */
#include "platform/system/KIVObject.h"

#include "platform/system/KIVMetaClass.h"

KIV_DEFINE_CLASS(KIVObject, KIVBaseUnknown, KIVImplementation)

KIVObject::KIVObject(const char* lateType, const char* superType) {
  SetLateType(KIVMetaClass::DeclareLateType(lateType, superType));
}

HRESULT KIVInstantiateComponent(const char* lateType, const IID& iid, void** out) {
  if (!out) return E_POINTER;
  *out = nullptr;
  if (!KIVMetaClass::Find(lateType)) return E_FAIL;

  // This object is first asked for the factory; if there is one, what it creates takes the
  // object's place.
  KIVBaseUnknown_var object = KIVNew<KIVObject>(lateType);
  if (const KIVICreateInstance_var factory(object); factory) {
    if (const HRESULT result = factory->CreateInstance(object.OutVoid()); FAILED(result)) {
      return result;
    }
  }
  return object ? object->QueryInterface(iid, out) : E_FAIL;
}
