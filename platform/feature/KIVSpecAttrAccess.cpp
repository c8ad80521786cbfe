/*
 * Reads and changes the attributes of a feature for callers that hold a key and, for lists, a
 * position counted from 1. A call first turns its key into an Attribute, the pair of key and
 * holding feature: Read does so for queries, while Write also demands that the holder is writable.
 * The pair then goes to the free functions at the top, which check the kind of the key before they
 * call the store. Owned elements, pointers and plain values take different paths there. The class
 * declares no fields of its own, so each call looks up the holder anew.
 */
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/store/Attribute.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Plugging.h"
#include "platform/feature/store/Update.h"
#include "platform/feature/store/Values.h"

using namespace kiv_feature;

namespace {

/// An attribute, with the feature that has it: for an extension, that may be its base. Converts to
/// false when neither has the attribute.
struct Attribute {
  // Only the holder is tested, since Read fills in the key even when no feature has the attribute.
  explicit operator bool() const { return holder; }
  /// Position 0 of a list gives -1, which no entry has.
  int IndexAt(int position) const { return key->isList ? position - 1 : 0; }
  // Tests the holder before it touches the key, so callers can use this in place of a separate
  // check for a missing attribute.
  bool HoldsObjects() const { return holder && (key->Owns() || key->Points()); }
  // Needs a holder: both pointers are dereferenced unchecked.
  int Size() const { return SizeOf(*holder, *key); }

  Feature* holder;
  const Key* key;
};

// Decides whether values of type T may be read from or written to a key. Integers and booleans
// share T = int, so SetInteger and SetBoolean compare the exact kind themselves before they write.
template <class T>
bool Holds(const Key& key) {
  if constexpr (std::is_same_v<T, KIVUnicodeString>) return key.HoldsTexts();
  return std::is_same_v<T, double> ? key.kind == tk_double : key.HoldsIntegers();
}

// A missing attribute and one of another kind both give an empty span, which the readers below
// turn into a default value or a null list. The span owns nothing, so it must not outlive the
// stored values.
template <class T>
std::span<const T> ValuesOf(Attribute attribute) {
  if (!attribute || !Holds<T>(*attribute.key)) return {};
  return ReadPlain<T>(*attribute.holder, *attribute.key);
}

template <class T>
T ValueAt(Attribute attribute, int position) {
  const std::span<const T> values = ValuesOf<T>(attribute);
  if (values.empty()) return T();
  // Position 0 of a list gives -1, which becomes a huge unsigned number and so fails the range
  // test below. In a list of three, position 3 reads index 2, while position 4 gives index 3 and
  // thus T(). A single value ignores the position.
  const auto index = std::size_t(attribute.IndexAt(position));
  return index < values.size() ? values[index] : T();
}

// The caller owns the list. Null stands for a missing attribute, a wrong kind and an empty list
// alike.
template <class T>
KIVListVal<T>* NewValueList(Attribute attribute) {
  const std::span<const T> values = ValuesOf<T>(attribute);
  if (values.empty()) return nullptr;
  auto list = std::make_unique<KIVListVal<T>>(int(values.size()));
  for (const T& value : values) list->Append(value);
  return list.release();
}

// Unlike in ValueAt, the position is passed on as the caller gave it, without IndexAt.
template <class T>
HRESULT SetValueAt(Attribute attribute, const T& value, int position) {
  if (!attribute || !Holds<T>(*attribute.key)) return E_FAIL;
  return WritePlainAt(*attribute.holder, *attribute.key, value, position);
}

template <class T>
HRESULT SetValueList(Attribute attribute, const T* values, int count) {
  if (!attribute || !Holds<T>(*attribute.key) || !attribute.key->isList) return E_FAIL;
  // A null array is accepted with count 0, which writes an empty list. A negative count has to be
  // stopped here, because the cast below would make it an enormous length.
  if (count < 0 || (count > 0 && !values)) return E_FAIL;
  WritePlain<T>(*attribute.holder, *attribute.key, {values, std::size_t(count)});
  return S_OK;
}

// The index counts from 0, as IndexAt gives it. Owned elements are looked up among those that the
// holder shows; pointers are first resolved to a target and then turned into an object.
KIVBaseUnknown_var ObjectAt(Attribute attribute, int index, int readMode) {
  if (!attribute.HoldsObjects()) return nullptr;
  // Every read mode other than IN_SESSION is treated as DEFAULT_PRIORITY.
  const int flavor = readMode == IN_SESSION ? IN_SESSION : DEFAULT_PRIORITY;
  if (attribute.key->Owns()) return ShownAt(*attribute.holder, *attribute.key, index, flavor);
  return ObjectOf(TargetAt(*attribute.holder, *attribute.key, index, flavor),
                  attribute.key->kind == tk_component);
}

// The counterpart of ObjectAt: an index from 0, or -1 when the object is not there. For pointers
// any object may be sought, but an owned element has to be a feature.
int IndexOfObject(Attribute attribute, KIVBaseUnknown* object) {
  if (!attribute.HoldsObjects() || !object) return -1;
  if (attribute.key->Points()) return IndexOfTarget(*attribute.holder, *attribute.key, *object);
  const Feature* const element = AsFeature(object);
  return element ? IndexAmongShown(*attribute.holder, *attribute.key, *element) : -1;
}

// Needs an attribute with a holder that Write has approved, and an index from 0.
HRESULT RemoveAt(Attribute attribute, int index) {
  Feature& holder = *attribute.holder;
  const Key& key = *attribute.key;
  // Nothing to remove counts as success. So RemoveSpecObject answers S_OK for an object that is
  // not in the list, whose index is -1.
  if (index < 0 || index >= attribute.Size()) return S_OK;
  if (key.Owns()) {
    Feature* const element = ShownAt(holder, key, index);
    // The holder may show an element whose father is another feature. Such an element is not
    // removed, and the answer is E_FAIL.
    return element && element->father == &holder && Remove(*element) ? S_OK : E_FAIL;
  }
  // A single pointer or plain value has no entry to take out of a list, so the whole value is
  // unset.
  if (!key.isList) return Unset(holder, key);
  if (key.Points()) {
    // Comes before the change to the pointers, in the same order as in InsertSpecObject.
    LocalizeTargets(holder, key);
    ErasePointer(holder, key, index);
  } else {
    ErasePlain(holder, key, index);
  }
  return S_OK;
}

bool IsDeadEntry(Attribute attribute, int index) {
  const Feature* const entry = attribute.key->Owns()
                                   ? ShownAt(*attribute.holder, *attribute.key, index)
                                   : TargetAt(*attribute.holder, *attribute.key, index).feature;
  // IsDead has to come first: it also covers an entry without feature, on which IsBroken could not
  // be called.
  return IsDead(entry) || entry->IsBroken();
}

void ForgetFailure(Store* store, const Feature* target) {
  if (!store || !target || !target->IsStandIn()) return;
  StandIn& standIn = StandInOf(*target);
  standIn.object = standIn.feature = nullptr;
  if (standIn.link.document) store->host->ForgetFailure(standIn.link.document);
}

}  // namespace

class KIVSpecAttrAccess final : public KIVISpecAttrAccess {
  KIV_CLASS(KIVSpecAttrAccess)

 public:
  KIVISpecAttrKey* GetAttrKey(const KIVUnicodeString& name) override {
    const Key* const key = HolderOf(FeatureOf(this), name).second;
    return key ? key->Interface() : nullptr;
  }

  KIVISpecAttribute_var GetAttribute(const KIVUnicodeString& name) override {
    return AttributeNamed(FeatureOf(this), name);
  }

  // True also for an attribute without a value; HasValue asks for at least one entry.
  int HasAttribute(KIVISpecAttrKey* key) override { return bool(Read(key)); }
  int HasValue(KIVISpecAttrKey* key) override { return GetListSize(key) > 0; }

  HRESULT Unset(KIVISpecAttrKey* key) override {
    const Attribute attribute = Write(key);
    return attribute ? kiv_feature::Unset(*attribute.holder, *attribute.key) : E_FAIL;
  }

  // Gives 0 both for an empty attribute and for one that the feature does not have.
  int GetListSize(KIVISpecAttrKey* key) override {
    const Attribute attribute = Read(key);
    return attribute ? attribute.Size() : 0;
  }

  // Objects

  KIVISpecObject_var GetSpecObject(KIVISpecAttrKey* key, int position, int readMode) override {
    return GetObject(key, position, readMode);
  }

  KIVBaseUnknown_var GetObject(KIVISpecAttrKey* key, int position, int readMode) override {
    const Attribute attribute = Read(key);
    // The test is needed before IndexAt, which reads the key without a check of its own.
    return attribute ? ObjectAt(attribute, attribute.IndexAt(position), readMode) : nullptr;
  }

  HRESULT SetSpecObject(KIVISpecAttrKey* key, KIVBaseUnknown* object, int position, int,
                        int) override {
    const Attribute attribute = Write(key);
    if (!attribute.HoldsObjects()) return E_FAIL;
    Feature& holder = *attribute.holder;
    // Only a key of kind tk_external takes objects that are no live features. Null passes for
    // every kind and is handed on as an empty element or target.
    if (object && attribute.key->kind != tk_external && !AsLiveFeature(object)) return E_FAIL;
    if (attribute.key->Owns())
      return SetElement(holder, *attribute.key, AsFeature(object), position);
    Feature* const target = object ? TargetOf(*StoreOf(holder), *object) : nullptr;
    // A null target has two meanings: the caller gave null, which is written, or the object could
    // not be made a target, which is an error and must not overwrite the present value.
    return object && !target ? E_FAIL : SetTarget(holder, *attribute.key, target, position);
  }

  HRESULT AppendSpecObject(KIVISpecAttrKey* key, KIVBaseUnknown* object) override {
    // Position 0 names no entry of a list, and here it asks for a new one.
    return SetSpecObject(key, object, 0, 0, 0);
  }

  // Puts a feature into a list at a position from 1. For pointers this is also a move: a target
  // that is already listed does not appear twice.
  HRESULT InsertSpecObject(KIVISpecAttrKey* key, KIVISpecObject* object, int position) override {
    const Attribute attribute = Write(key);
    Feature* const feature = AsLiveFeature(object);
    if (!attribute.HoldsObjects() || !attribute.key->isList || !feature) return E_FAIL;
    Feature& holder = *attribute.holder;
    if (attribute.key->Owns()) return InsertElement(holder, *attribute.key, *feature, position);
    // The position must be that of an existing entry. In a list of three, 3 is accepted and 4 is
    // not; an empty list accepts none, so its first entry has to come through AppendSpecObject.
    if (position < 1 || position > attribute.Size() || feature->IsStartUp()) return E_FAIL;
    const int present = IndexOfObject(attribute, feature);
    if (present == position - 1) return S_OK;
    LocalizeTargets(holder, *attribute.key);
    // The old entry goes first, so that the feature ends at the requested position in either
    // direction. With A, B, C, D, inserting A at position 3 leaves B, C, D and then gives B, C, A,
    // D.
    if (present >= 0) ErasePointer(holder, *attribute.key, present);
    InsertPointer(holder, *attribute.key, position - 1, feature);
    return S_OK;
  }

  int GetPosition(KIVISpecAttrKey* key, KIVBaseUnknown* object) override {
    // An absent object has index -1 and thus gives 0. IndexOfObject itself deals with a missing
    // attribute.
    return IndexOfObject(Read(key), object) + 1;
  }

  HRESULT RemoveElement(KIVISpecAttrKey* key, int position) override {
    const Attribute attribute = Write(key);
    return attribute ? RemoveAt(attribute, attribute.IndexAt(position)) : E_FAIL;
  }

  HRESULT RemoveSpecObject(KIVISpecAttrKey* key, KIVBaseUnknown* object) override {
    const Attribute attribute = Write(key);
    return attribute.HoldsObjects() ? RemoveAt(attribute, IndexOfObject(attribute, object))
                                    : E_FAIL;
  }

  HRESULT RemoveAll(KIVISpecAttrKey* key) override {
    const Attribute attribute = Write(key);
    if (!attribute) return E_FAIL;
    Feature& holder = *attribute.holder;
    // Stands before the test for shared elements, so an instance that has nothing to remove gets
    // S_OK rather than E_FAIL.
    if (attribute.Size() == 0) return S_OK;
    if (!attribute.key->Owns()) return kiv_feature::Unset(holder, *attribute.key);
    // Elements of a shared attribute cannot be removed through an instance.
    if (attribute.key->isShared && holder.IsInstance()) return E_FAIL;
    const FeatureList shown = ShownElements(holder, *attribute.key);
    // The elements are gathered in a HeldList before the first one goes, so the removal does not
    // walk a list that it shortens.
    return RemoveElements(HeldList(shown.begin(), shown.end())) ? S_OK : E_FAIL;
  }

  int RemoveDeadValues(KIVISpecAttrKey* key) override {
    const Attribute attribute = Write(key);
    if (!attribute.HoldsObjects() || !attribute.key->isList) return 0;
    int count = 0;
    // Runs from the end, because a removal shifts only the entries behind it. If entries 1 and 3
    // of four are dead, removing 3 leaves 1 where it was. The holder is checked on each turn, as a
    // removal might end its life too.
    for (int index = attribute.Size() - 1; index >= 0 && attribute.holder->IsAlive(); --index) {
      // Adds 1 only for an entry that is dead and whose removal succeeded; RemoveAt is not called
      // for the others.
      count += IsDeadEntry(attribute, index) && SUCCEEDED(RemoveAt(attribute, index));
    }
    return count;
  }

  // Goes through Read, so a holder that is not writable will do. It forgets failures along the
  // references of the value and, if the attribute points, at each of its targets. These are looked
  // up with IN_SESSION.
  HRESULT UnbindValue(KIVISpecAttrKey* key, KIVISpecObject* value) override {
    const Attribute attribute = Read(key);
    if (!attribute.HoldsObjects()) return E_FAIL;
    for (const Feature* level = AsLiveFeature(value); level; level = level->reference) {
      ForgetFailure(StoreOf(*level), level->reference);
    }
    for (int index = 0; attribute.key->Points() && index < attribute.Size(); ++index) {
      const Target target = TargetAt(*attribute.holder, *attribute.key, index, IN_SESSION);
      ForgetFailure(target.store, target.feature);
    }
    return S_OK;
  }

  KIVListValKIVBaseUnknown_var* ListValues(KIVISpecAttrKey* key,
                                           const char* interfaceName) override {
    const Attribute attribute = Read(key);
    if (!attribute.HoldsObjects()) return nullptr;
    if (attribute.key->Owns()) {
      const FeatureList shown = ShownElements(*attribute.holder, *attribute.key);
      return shown.empty() ? nullptr : NewListOf(shown, InterfaceFilter(interfaceName));
    }
    const InterfaceFilter filter(interfaceName);
    auto list = std::make_unique<KIVListValKIVBaseUnknown_var>();
    // Life and size are asked anew on each turn, in this order, since resolving an entry may
    // change the holder or its list.
    for (int index = 0; attribute.holder->IsAlive() && index < attribute.Size(); ++index) {
      const KIVBaseUnknown_var object = ObjectAt(attribute, index, 0);
      if (object && filter.Accepts(*object)) list->Append(object);
    }
    // An empty result is answered with null, which callers have to expect. Otherwise they own the
    // list.
    return list->Size() > 0 ? list.release() : nullptr;
  }

  KIVListValKIVBaseUnknown_var* ListPointingObjects(const char* interfaceName,
                                                    KIVISpecAttrKey* through, int) override {
    return KIVSpecObjServices::ListPointingObjects(this, interfaceName, through);
  }

  // Plain values

  KIVUnicodeString GetString(KIVISpecAttrKey* key, int position) override {
    return ValueAt<KIVUnicodeString>(Read(key), position);
  }

  HRESULT SetString(KIVISpecAttrKey* key, const KIVUnicodeString& value, int position) override {
    return SetValueAt(Write(key), value, position);
  }

  int GetInteger(KIVISpecAttrKey* key, int position) override {
    return ValueAt<int>(Read(key), position);
  }

  HRESULT SetInteger(KIVISpecAttrKey* key, int value, int position) override {
    // Holds would also let a boolean key through, so the kind is compared here to keep arbitrary
    // integers out of it.
    return key && AsKey(key)->kind == tk_integer ? SetValueAt(Write(key), value, position) : E_FAIL;
  }

  // Meant for single values: in a list, position 0 finds no entry and the answer is 0.
  unsigned char GetBoolean(KIVISpecAttrKey* key) override { return GetInteger(key, 0) != 0; }

  HRESULT SetBoolean(KIVISpecAttrKey* key, unsigned char value) override {
    // Stores 0 or 1 whatever the caller passes; 200 becomes 1.
    const int truth = value != 0;
    return key && AsKey(key)->kind == tk_boolean ? SetValueAt(Write(key), truth, 0) : E_FAIL;
  }

  double GetDouble(KIVISpecAttrKey* key, int position) override {
    return ValueAt<double>(Read(key), position);
  }

  HRESULT SetDouble(KIVISpecAttrKey* key, double value, int position) override {
    return SetValueAt(Write(key), value, position);
  }

  // Answers how many values there are, not how many were copied. With five values and size 3,
  // three are copied and the answer is 5. A null array just asks for the count.
  int GetDoubles(KIVISpecAttrKey* key, double* values, int size) override {
    const std::span<const double> all = ValuesOf<double>(Read(key));
    if (values && size > 0)
      std::copy_n(all.begin(), std::min<std::size_t>(size, all.size()), values);
    return int(all.size());
  }

  KIVRawColldouble* GetDoubleList(KIVISpecAttrKey* key) override {
    return NewValueList<double>(Read(key));
  }

  HRESULT SetDoubleList(KIVISpecAttrKey* key, const double* values, int count) override {
    return SetValueList(Write(key), values, count);
  }

  KIVRawCollint* GetIntegerList(KIVISpecAttrKey* key) override {
    return NewValueList<int>(Read(key));
  }

  HRESULT SetIntegerList(KIVISpecAttrKey* key, const KIVRawCollint* values) override {
    return values ? SetValueList(Write(key), values->begin(), values->Size()) : E_FAIL;
  }

  // Gives an empty sequence when the attribute does not point or its target is dead. The target is
  // looked up with IN_SESSION.
  _SEQUENCE_octet GetLink(KIVISpecAttrKey* key, int position) override {
    const Attribute attribute = Read(key);
    if (!attribute || !attribute.key->Points()) return {};
    const Target target =
        TargetAt(*attribute.holder, *attribute.key, attribute.IndexAt(position), IN_SESSION);
    return IsDead(target.feature) ? _SEQUENCE_octet() : LinkBytes(*target.store, *target.feature);
  }

  HRESULT SetLink(KIVISpecAttrKey* key, const _SEQUENCE_octet& link, int position) override {
    const Attribute attribute = Write(key);
    if (!attribute || !attribute.key->Points()) return E_FAIL;
    Feature* const target = link.empty() ? nullptr : TargetOf(*StoreOf(*attribute.holder), link);
    // An empty link clears the pointer, but a link for which no target is found fails and leaves
    // the old value in place.
    if (!link.empty() && !target) return E_FAIL;
    return SetTarget(*attribute.holder, *attribute.key, target, position);
  }

  // The attributes themselves

  KIVListValKIVISpecAttrKey_var* ListAttrKeys() override {
    if (IsNull()) return nullptr;
    auto keys = std::make_unique<KIVListValKIVISpecAttrKey_var>();
    for (const Key* key : AttributesOf(FeatureOf(this))) keys->Append(key->Interface());
    return keys.release();
  }

  KIVListValKIVUnicodeString* ListAttrNames() override {
    if (IsNull()) return nullptr;
    auto names = std::make_unique<KIVListValKIVUnicodeString>();
    for (const Key* key : AttributesOf(FeatureOf(this))) names->Append(key->name);
    return names.release();
  }

  // The nearest level with a quality of its own decides, from the holder up through its
  // references; after that the key's default counts. Without a holder the loop does not run, and
  // the answer is KIVAttrIn.
  int GetQuality(KIVISpecAttrKey* key) override {
    const Attribute attribute = Read(key);
    for (const Feature* level = attribute.holder; level; level = level->reference) {
      const std::uint8_t state = level->StateOf(*attribute.key);
      if (state & Slot::kHasQuality) return state & Slot::kIsWatched ? KIVAttrOut : KIVAttrIn;
    }
    return attribute && attribute.key->isWatched ? KIVAttrOut : KIVAttrIn;
  }

  HRESULT SetQuality(KIVISpecAttrKey* key, int quality) override {
    const Attribute attribute = Write(key);
    if (!attribute) return E_FAIL;
    // Compares with the quality in effect, which may come from a reference. If it is the same
    // already, nothing is written, and the holder gets no quality of its own.
    if ((GetQuality(key) != KIVAttrIn) == (quality != KIVAttrIn)) return S_OK;
    // The other state bits are kept. Only the watched bit is cleared, to be set again below if
    // asked for.
    const int others = attribute.holder->StateOf(*attribute.key) & ~Slot::kIsWatched;
    WriteState(*attribute.holder, *attribute.key,
               others | Slot::kHasQuality | (quality ? Slot::kIsWatched : 0));
    return S_OK;
  }

  // Reads the slot of the holder alone; a holder without a slot gives 0.
  int GetAttrTimeStamp(KIVISpecAttrKey* key) override {
    const Attribute attribute = Read(key);
    const Slot* const slot = attribute ? attribute.holder->FindSlot(*attribute.key) : nullptr;
    return slot ? slot->stamp : 0;
  }

  // Announcements

  HRESULT NotifyChange(KIVISpecAttrKey*, int) override { return IsNull() ? E_FAIL : S_OK; }

  HRESULT NotifyListChange(const KIVListValKIVISpecAttrKey_var* keys, int) override {
    if (IsNull()) return E_FAIL;
    SynchronizeInstances(FeatureOf(this), KeySet(keys), Settling::FrozenOnly);
    return S_OK;
  }

  // Changes nothing: it only answers whether the attribute exists and owns its elements.
  HRESULT InstanciateLocally(KIVISpecAttrKey* key) override {
    const Attribute attribute = Read(key);
    return attribute && attribute.key->Owns() ? S_OK : E_FAIL;
  }

  HRESULT SynchronizeKeys(const KIVListValKIVISpecAttrKey_var* keys) override {
    if (IsNull()) return E_FAIL;
    // The feature itself comes first, because its instances are then brought in step with it.
    Synchronize(FeatureOf(this), KeySet(keys));
    SynchronizeInstances(FeatureOf(this), KeySet(keys), Settling::Everything);
    return S_OK;
  }

 private:
  Attribute Read(KIVISpecAttrKey* key) const {
    return {HolderOf(FeatureOf(this), AsKey(key)), AsKey(key)};
  }

  // Gives an empty pair when the holder is missing or not writable, so a setter needs only one
  // test for both. The holder, not the extended feature, is what gets asked.
  Attribute Write(KIVISpecAttrKey* key) const {
    const Attribute attribute = Read(key);
    return attribute && attribute.holder->IsWritable() ? attribute : Attribute{};
  }
};

KIV_DEFINE_CLASS(KIVSpecAttrAccess, KIVBaseUnknown, KIVCodeExtension, kSoundFeature)
KIV_TIE(KIVISpecAttrAccess, KIVSpecAttrAccess)
