/*
 * Carries out what parameters do with their value, wherever that value is kept. Conversions to
 * text and numbers start from Read; the Valuate methods end in Assign, which converts, writes and
 * raises the event. Read, Write and GetValueStamp use the attribute that GetPlace gives and do not
 * test it, so a derived class with an empty place must override all three. The driver is kept
 * beside the value, in a second attribute of the same feature.
 */
#include "platform/knowledge/KIVCkeParm.h"

#include <algorithm>
#include <limits>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVISpecAttribute.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/knowledge/KIVIParmPublisher.h"

namespace {

// Puts a name in backquotes when it holds a character such as a space or a backslash, which would
// otherwise look like the separator in RelativeName. "Part.1" stays as it is, and so does an empty
// name.
KIVUnicodeString Quoted(const KIVUnicodeString& name) {
  const auto isPlain = [](KIVWChar c) {
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9') ||
           c == u'_' || c == u'.' || c > 127;
  };
  const std::u16string_view letters = name.View();
  return std::all_of(letters.begin(), letters.end(), isPlain) ? name : "`" + name + "`";
}

/// The name of the attribute that points at a parameter's driver, the feature that computes its
/// value. It is added to the feature that holds the value, in the attribute `value`.
KIVUnicodeString DriverAttribute(KIVISpecAttrKey* value) {
  return KIVUnicodeString("DriverOf") + value->GetName();
}

}  // namespace

KIV_DEFINE_CLASS(KIVParmNotification, KIVNotification, KIVImplementation)
KIV_DEFINE_CLASS(KIVCkeParm, KIVBaseUnknown, KIVImplementation)

KIVCkeParm_var KIVCkeParm::Of(const KIVBaseUnknown* parameter) {
  // The object is asked for KIVICkeParm before the cast, so an extension of the parameter, such as
  // KIVCkeParmAsFeature, can be passed as well.
  return dynamic_cast<KIVCkeParm*>(KIVICkeParm_var(parameter).Get());
}

KIVBaseUnknown_var KIVCkeParm::AsObject() {
  const KIVCkeDatum datum = Read();
  const auto* object = std::get_if<KIVBaseUnknown_var>(&datum);
  return object ? *object : nullptr;
}

KIVUnicodeString KIVCkeParm::AsString() { return KIVCkeDisplay(Read(), GetType()); }

int KIVCkeParm::AsInteger() {
  const double number = AsReal();
  using Limits = std::numeric_limits<int>;
  // The fraction is cut off, so 2.9 gives 2 and -2.9 gives -2. A number outside the range of int,
  // or NaN, gives 0, because casting it would be undefined.
  return number >= Limits::min() && number <= Limits::max() ? static_cast<int>(number) : 0;
}

double KIVCkeParm::AsReal() {
  const KIVCkeDatum datum = Read();
  if (const int* integer = std::get_if<int>(&datum)) return *integer;
  const double* real = std::get_if<double>(&datum);
  // Texts, objects and unset values give 0 as well; Value tells an unset parameter from a zero.
  return real ? *real : 0;
}

KIVUnicodeString KIVCkeParm::RelativeName(const KIVIParmPublisher_var& publisher) {
  const KIVISpecObject_var top(publisher);
  KIVUnicodeString name = Quoted(Name());
  // An instance shows the parameters of what it was made from, under the same names.
  for (KIVISpecObject_var owner = GetFather(); owner && !KIVSpecObjServices::IsMadeFrom(top, owner);
       owner = owner->GetFather()) {
    // Owners are put in front from the inside out. If the loop stops at the father of "Pad.1", its
    // parameter "Length" is named "Pad.1\Length".
    name = Quoted(owner->GetName()) + "\\" + name;
  }
  return name;
}

KIVICkeType_var KIVCkeParm::Type() { return &GetType(); }

KIVIValue_var KIVCkeParm::Value() {
  if (std::holds_alternative<std::monostate>(Read())) return {};
  // The parameter serves as its own value, so this is no snapshot: whoever keeps it sees later
  // changes.
  return static_cast<KIVICkeParm*>(this);
}

HRESULT KIVCkeParm::Valuate(const KIVIValue_var& value) {
  if (!value) return E_FAIL;
  if (const KIVCkeParm_var source = Of(value)) {
    const KIVCkeUnit* const from = source->GetType().Unit();
    const KIVCkeUnit* const to = GetType().Unit();
    // Numbers are copied in internal units. Two different units are refused, but a number without
    // a unit may go either way. An unset source fails in Assign.
    return from && to && from != to ? E_FAIL : Assign(source->Read());
  }
  switch (GetType().Holds()) {
    case KIVCkeType::Text:
      return Assign(value->AsString());
    case KIVCkeType::Object:
      return Assign(value->AsObject());
    default:
      // Booleans and integers are fetched as reals too, so that KIVCkeConvert can refuse 2.5 for
      // an integer instead of receiving a number already cut.
      return Assign(value->AsReal());
  }
}

KIVBaseUnknown_var KIVCkeParm::Driver() {
  const auto [feature, key] = GetPlace();
  if (!key) return {};
  return feature->GetSpecObject(feature->GetAttrKey(DriverAttribute(key)));
}

HRESULT KIVCkeParm::SetDriver(const KIVBaseUnknown_var& driver) {
  const auto [feature, key] = GetPlace();
  // An empty driver is allowed and removes the present one.
  if (!key || (driver && !driver->Answers<KIVISpecAttrAccess>())) return E_FAIL;
  // Clearing a driver that was never set ends here, without adding an attribute to the feature.
  if (driver == Driver()) return S_OK;
  const KIVISpecAttribute_var attribute =
      KIVISpecObject_var(feature)->AddAttribute(DriverAttribute(key), tk_component, KIVAttrIn);
  return attribute ? feature->SetSpecObject(attribute->GetKey(), driver) : E_FAIL;
}

int KIVCkeParm::GetValueStamp() {
  const auto [feature, key] = GetPlace();
  return feature->GetAttrTimeStamp(key);
}

HRESULT KIVCkeParm::Assign(const KIVCkeDatum& datum) {
  const std::optional<KIVCkeDatum> value = KIVCkeConvert(datum, GetType());
  if (!value) return E_FAIL;
  // The former value must be read before the write replaces it. A datum that cannot be converted
  // has already failed by now, leaving the attribute untouched and raising no event.
  const KIVCkeDatum former = Read();
  if (const HRESULT result = Write(*value); FAILED(result)) return result;
  // The event is raised even when the value stays the same: writing 3 over 3 gives changed =
  // false, and a first value gives hadValue = false.
  Raise(GetValueChangedEvent(), former != *value, !std::holds_alternative<std::monostate>(former));
  return S_OK;
}

void KIVCkeParm::Raise(const char* event, bool changed, bool hadValue) {
  // An event raised while events are off is lost; it is not kept for later.
  if (m_isSilent) return;
  // Subscribers may listen at the attribute's key or at the parameter itself, so both are served.
  // A value in memory has no key, and that entry is skipped.
  for (KIVBaseUnknown* publisher : {static_cast<KIVBaseUnknown*>(GetPlace().key), GetPublisher()}) {
    if (!publisher || !publisher->HasCallbacks()) continue;
    const auto notification =
        KIVNew<KIVParmNotification>(static_cast<KIVICkeParm*>(this), changed, hadValue);
    DispatchCallbacks(publisher, event, notification, GetImpl());
  }
}

const KIVCkeParm::EventNames& KIVCkeParm::Events() {
  // The names are never destroyed, so the character pointers that the event getters return stay
  // valid until the process ends.
  static const EventNames* const names = new EventNames;
  return *names;
}

KIVCkeDatum KIVCkeParm::Read() {
  const auto [feature, key] = GetPlace();
  return KIVCkeReadAttribute(*feature.Get(), key);
}

HRESULT KIVCkeParm::Write(const KIVCkeDatum& datum) {
  const auto [feature, key] = GetPlace();
  return KIVCkeWriteAttribute(*feature.Get(), key, datum);
}
