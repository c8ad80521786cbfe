/*
 * Reads and writes the attributes of a knowledge instance by name, and tells listeners about
 * changes and events. An attribute's description names a late type, from which an access object is
 * made; that object does the actual reading or writing. After a successful write the listeners are
 * told, both those of the instance itself and those of its types and their supertypes. A derived
 * class supplies Type, on which the supported types, the listed attributes and the inherited
 * listeners all depend.
 */
#include "platform/knowledge/KIVCkeInstanceAdapter.h"

#include <memory>
#include <unordered_map>

#include "platform/feature/KIVISpecObject.h"
#include "platform/knowledge/KIVCkeType.h"
#include "platform/knowledge/KIVIAttributeAccess.h"
#include "platform/knowledge/KIVICkeSignature.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"

namespace {

// Access objects are shared between instances, one for each late type. That is why the instance
// and the attribute name are passed to them with every call.
struct AttributeAccesses {
  std::unordered_map<KIVUnicodeString, KIVIAttributeAccess_var> byLateType;
};

/// The object that reads and writes an attribute; empty when the attribute is unknown or has none.
KIVIAttributeAccess_var AccessOf(const KIVIAttributesDescription& description,
                                 const KIVUnicodeString& name) {
  KIVAttributeInfos* copy = nullptr;
  const HRESULT result = description.FindByName(name, copy);
  // FindByName hands over a copy that this function must delete. The pointer takes it before the
  // result is tested, so it is also freed on failure.
  const std::unique_ptr<KIVAttributeInfos> attribute(copy);
  if (FAILED(result) || !attribute) return {};

  const KIVUnicodeString& lateType = attribute->Access();
  // The lookup adds an empty entry for a new late type. If no access can be made, the entry stays
  // empty and the next call tries again.
  KIVIAttributeAccess_var& access = KIVSessionState<AttributeAccesses>().byLateType[lateType];
  if (!access) access = KIVInstantiate<KIVIAttributeAccess>(lateType.ConvertToChar());
  return access;
}

/// Calls `call` with every listener, and returns the first failure.
template <class Call>
HRESULT TellAll(const KIVListValKIVIInstanceListener_var& listeners, Call call) {
  // A failure does not end the loop, so later listeners are still told. With the results S_OK,
  // E_FAIL and E_POINTER, the caller gets E_FAIL.
  HRESULT first = S_OK;
  for (const KIVIInstanceListener_var& listener : listeners) {
    const HRESULT result = call(listener);
    if (FAILED(result) && SUCCEEDED(first)) first = result;
  }
  return first;
}

}  // namespace

KIV_DEFINE_CLASS(KIVCkeInstanceAdapter, KIVCkeBasicAdapter, KIVDataExtension)

KIVIType_var KIVCkeInstanceAdapter::Type() const { return {}; }

HRESULT KIVCkeInstanceAdapter::ListSupportedTypes(KIVListValKIVIType_var& types) {
  // The order is the type first, then its supertypes from near to far; ListListeners makes use of
  // that order. Without a type, nothing is added and the call still succeeds.
  const KIVIType_var own = Type();
  for (KIVIType* type = own; type; type = type->SuperType()) types.Append(type);
  return S_OK;
}

HRESULT KIVCkeInstanceAdapter::AddInstanceListener(KIVIInstanceListener* listener) {
  return m_listeners.Add(listener);
}

HRESULT KIVCkeInstanceAdapter::RemoveInstanceListener(KIVIInstanceListener* listener) {
  return m_listeners.Remove(listener);
}

HRESULT KIVCkeInstanceAdapter::AdviseAttributeChanged(const KIVUnicodeString& name,
                                                      const KIVIValue_var& value) {
  const KIVIInstance_var self(static_cast<KIVIInstance*>(this));
  return TellAll(ListListeners(), [&](KIVIInstanceListener* listener) {
    return listener->AttributeChanged(self, name, value);
  });
}

HRESULT KIVCkeInstanceAdapter::SetValue(const KIVUnicodeString& name, const KIVIValue_var& value) {
  // A derived class that overrides SetValue can still call SetValueThroughAccess to write the
  // value and tell the listeners.
  return SetValueThroughAccess(name, value);
}

KIVIValue_var KIVCkeInstanceAdapter::GetValue(const KIVUnicodeString& name) {
  return GetValueInternal(name);
}

KIVBaseUnknown_var KIVCkeInstanceAdapter::GetOwner() {
  // An instance that does not answer as a feature has no owner.
  const KIVISpecObject_var feature(this);
  return feature ? feature->GetFather() : nullptr;
}

HRESULT KIVCkeInstanceAdapter::AdviseSpecificEvent(const KIVICkeSignature_var& event,
                                                   const KIVListValKIVBaseUnknown_var& arguments) {
  if (!event) return E_INVALIDARG;
  // This spares gathering the listeners when nobody hears the event. The count goes by the event's
  // name alone, so a count above zero does not mean that this instance has a listener.
  if (KIVInstanceListeners::CountHearing(event->Name()) == 0) return S_OK;
  const KIVIInstance_var self(static_cast<KIVIInstance*>(this));
  return TellAll(ListListeners(), [&](KIVIInstanceListener* listener) {
    return listener->SpecificEvent(self, event, arguments);
  });
}

HRESULT KIVCkeInstanceAdapter::List(KIVListValKIVAttributeInfos* attributes,
                                    unsigned char inherited) const {
  if (!attributes) return E_POINTER;
  const KIVIAttributesDescription_var type(Type());
  // Without a type that describes attributes, the list is left as it was and the call succeeds.
  return type ? type->List(attributes, inherited) : S_OK;
}

HRESULT KIVCkeInstanceAdapter::ChangeComponentState(int from, int to, const void* context) {
  // A listener may hold a reference on this instance, which holds one on the listener: neither
  // would ever end.
  if (to == KIVComponentGone) m_listeners.Clear();
  return KIVBaseUnknown::ChangeComponentState(from, to, context);
}

KIVIValue_var KIVCkeInstanceAdapter::GetValueInternal(const KIVUnicodeString& name, int) {
  const KIVIAttributeAccess_var access = AccessOf(*this, name);
  // An empty result can mean an unknown attribute, one without an access, or an access that gave
  // no value.
  return access ? access->GetAttributeValue(this, name) : nullptr;
}

HRESULT KIVCkeInstanceAdapter::SetValueThroughAccess(const KIVUnicodeString& name,
                                                     const KIVIValue_var& value) {
  const KIVIAttributeAccess_var access = AccessOf(*this, name);
  if (!access) return E_FAIL;
  // Listeners receive the value that was passed in; it is not read back from the access.
  const HRESULT result = access->SetAttributeValue(this, name, value);
  // The value is written, so a listener's failure is no failure of this call.
  if (SUCCEEDED(result)) (void)AdviseAttributeChanged(name, value);
  return result;
}

KIVListValKIVIInstanceListener_var KIVCkeInstanceAdapter::ListListeners() {
  KIVListValKIVIInstanceListener_var listeners = m_listeners.List();
  KIVListValKIVIType_var types(/*capacity=*/4);
  if (FAILED(ListSupportedTypes(types))) return listeners;
  KIVIType* before = nullptr;
  for (const KIVIType_var& supported : types) {
    // The inner loop already climbs to the supertypes, so a type that directly follows its own
    // subtype is skipped. For KIVCkeTypes A, B and C, each the supertype of the one before, the
    // walk from A covers all three. An unrelated D after them starts a walk of its own.
    const bool cameAlong = before && before->SuperType() == supported.Get();
    // This is set before the skip, so that C is compared with B although B was skipped.
    before = supported;
    if (cameAlong) continue;
    for (auto* type = KIVDownCast<KIVCkeType>(supported.GetComponent()); type;
         type = type->SuperType()) {
      listeners.Append(type->Listeners());
    }
  }
  // A listener may be registered on the instance and on a type, or be reached through two chains
  // that meet. Without this it would be told more than once.
  listeners.RemoveDuplicates();
  return listeners;
}
