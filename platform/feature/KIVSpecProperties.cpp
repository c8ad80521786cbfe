// A property is a slot whose key is named "$name", with one key for each kind of value.

#include <cstring>

#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/store/Values.h"
#include "platform/system/KIVIProperty.h"

using namespace kiv_feature;

namespace {

bool IsProperty(const Slot& slot) {
  return (slot.state & Slot::kHasValue) && slot.key->IsProperty();
}

const char* NameOf(const Slot& property) { return property.key->name.c_str() + 1; }

/// The marks by which a document knows its root product, and a part. Programs do not find them when
/// they list, copy or clear what a feature has: a file without its mark cannot be opened.
bool IsMarkOfRoot(const Slot& property) {
  return std::strcmp(NameOf(property), "IsRoot") == 0 ||
         std::strcmp(NameOf(property), "FromKIVPart") == 0;
}

std::span<const Slot> SlotsOf(const Feature& feature) {
  return feature.IsAlive() ? feature.Slots() : std::span<Slot>();
}

const Slot* FindIn(const Feature& feature, const char* name) {
  for (const Slot& slot : SlotsOf(feature)) {
    if (name && IsProperty(slot) && std::strcmp(NameOf(slot), name) == 0) return &slot;
  }
  return nullptr;
}

CORBAAny ValueOf(const Slot& property) {
  switch (property.key->kind) {
    case tk_integer:
      return property.Plain<std::int32_t>().front();
    case tk_double:
      return property.Plain<double>().front();
    case tk_string:
      return property.Plain<KIVUnicodeString>().front();
    default:
      return {};
  }
}

template <class T>
Slot PropertySlot(const char* name, int kind, std::span<const T> value) {
  Slot slot(LooseKey(kPropertyPrefix + std::string(name), kind, false));
  slot.state = Slot::kHasValue;
  slot.Fill(value);
  return slot;
}

Slot PropertySlot(const char* name, const CORBAAny& value) {
  switch (value.GetKind()) {
    case CORBAAny::Kind::Integer:
      return PropertySlot<std::int32_t>(name, tk_integer, {{value.GetInt()}});
    case CORBAAny::Kind::Real:
      return PropertySlot<double>(name, tk_double, {{value.GetDouble()}});
    case CORBAAny::Kind::Text:
      return PropertySlot<KIVUnicodeString>(name, tk_string, {{value.GetText()}});
    default:
      return PropertySlot<double>(name, 0, {});
  }
}

}  // namespace

class KIVSpecProperties final : public KIVIProperty {
  KIV_CLASS(KIVSpecProperties)

 public:
  void define_property(const char* name, const CORBAAny& value) override {
    if (!name || !FeatureOf(this).IsWritable()) return;
    Slot slot = PropertySlot(name, value);
    const Slot* const old = Find(name);
    if (old && ValueOf(*old) == value) return;
    if (old && old->key != slot.key) delete_property(name);
    WriteSlot(FeatureOf(this), std::move(slot));
  }

  void define_properties(const _SEQUENCE_Property& properties) override {
    for (const KIVProperty& each : properties) define_property(each.name.c_str(), each.value);
  }

  int get_number_of_properties() override {
    return int(std::count_if(Slots().begin(), Slots().end(), IsProperty));
  }

  HRESULT get_all_property_names(_SEQUENCE_string& names) override {
    names = get_all_property_names();
    return Outcome();
  }

  _SEQUENCE_string get_all_property_names() override {
    _SEQUENCE_string names;
    for (const Slot& slot : Slots()) {
      if (IsProperty(slot) && !IsMarkOfRoot(slot)) names.Append(NameOf(slot));
    }
    return names;
  }

  HRESULT get_property_value(const char* name, CORBAAny& value) override {
    value = get_property_value(name);
    return Find(name) ? S_OK : E_FAIL;
  }

  CORBAAny get_property_value(const char* name) override {
    const Slot* const slot = Find(name);
    return slot ? ValueOf(*slot) : CORBAAny();
  }

  HRESULT get_properties(const _SEQUENCE_string& names, _SEQUENCE_Property& properties) override {
    properties = get_properties(names);
    return Outcome();
  }

  _SEQUENCE_Property get_properties(const _SEQUENCE_string& names) override {
    _SEQUENCE_Property properties;
    for (const KIVString& name : names) {
      if (const Slot* const slot = Find(name.c_str())) properties.Append({name, ValueOf(*slot)});
    }
    return properties;
  }

  HRESULT get_all_properties(_SEQUENCE_Property& properties) override {
    return get_properties(get_all_property_names(), properties);
  }

  _SEQUENCE_Property get_all_properties() override {
    return get_properties(get_all_property_names());
  }

  void delete_property(const char* name) override {
    if (const Slot* const slot = Find(name)) WriteSlot(FeatureOf(this), Slot(*slot->key));
  }

  void delete_properties(const _SEQUENCE_string& names) override {
    for (const KIVString& name : names) delete_property(name.c_str());
  }

  int delete_all_properties() override {
    delete_properties(get_all_property_names());
    return !IsNull();
  }

  int is_property_defined(const char* name) override { return Find(name) != nullptr; }

 private:
  std::span<const Slot> Slots() const { return SlotsOf(FeatureOf(this)); }
  const Slot* Find(const char* name) const { return FindIn(FeatureOf(this), name); }

  HRESULT Outcome() const { return IsNull() ? E_FAIL : S_OK; }
};

KIV_DEFINE_CLASS(KIVSpecProperties, KIVBaseUnknown, KIVCodeExtension, kAnyFeature)
KIV_TIE(KIVIProperty, KIVSpecProperties)

bool KIVSpecStructure::HasProperty(const KIVBaseUnknown* object, const char* name) {
  const Feature* const feature = AsFeature(object);
  return feature && FindIn(*feature, name);
}
