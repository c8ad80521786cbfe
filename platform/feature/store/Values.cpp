#include "platform/feature/store/Values.h"

#include <unordered_set>

#include "platform/feature/store/Cloning.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Plugging.h"

namespace kiv_feature {
namespace {

/// Whether the slot proves that its feature has the attribute. A feature inherits attributes that
/// were added to its reference. While the reference is not loaded, only a value of the feature's
/// own shows that it has the attribute.
bool ShowsAttribute(const Slot& slot) {
  return (slot.state & (Slot::kAdded | Slot::kHasValue)) || slot.Size() > 0;
}

/// Visits the slots that show added attributes, nearest first, until `visit` answers true.
template <class Visit>
bool VisitAdded(Feature& feature, const Visit& visit) {
  int flavor = DEFAULT_PRIORITY;
  for (Feature* level = &feature; level; level = Reference(*level, flavor)) {
    for (const Slot& slot : level->Slots()) {
      if (ShowsAttribute(slot) && visit(*slot.key)) return true;
    }
  }
  return false;
}

template <class T>
void ErasePlainOf(Feature& feature, const Key& key, int index) {
  const std::span<const T> old = ReadPlain<T>(feature, key);
  std::vector<T> values(old.begin(), old.end());
  values.erase(values.begin() + index);
  WritePlain<T>(feature, key, values);
}

/// `level`, which stands in the chain of references of `feature`, has a pointer at `target`. Gives
/// the feature to which that pointer leads when it is read through `feature`.
///
///   Pump                        Line
///   ├ inlet <───┐               └ Pump.1, made from Pump
///   └ Motor.1 ──┘                 ├ inlet' <───┐
///                                 └ Motor.1' ──┘
///
/// Motor.1' has no pointer of its own. It reads that of Motor.1, and is led from inlet to inlet':
/// what lies below the reference is replaced by its copy below the instance, once for each level. A
/// target outside the Pump stays the same for all pumps.
Feature* Reaim(Feature& feature, const Feature& level, Feature& target) {
  if (&feature == &level) return &target;
  Feature* const above = Reaim(*feature.reference, level, target);
  Feature& top = TopOfCopies(feature);
  return above && IsOrLiesBelow(*above, top.reference) ? CounterpartBelow(top, *above) : above;
}

Feature* SeenFrom(Feature& feature, const Pointer& pointer) {
  Feature* const target = pointer.target;
  if (!target || !target->IsAlive() || !pointer.key->IsReaimed()) return target;
  return Reaim(feature, *pointer.holder, *target);
}

const Pointer* PointerAt(const Value& value, int index) {
  return index >= 0 && index < value.Size() ? &value.slot->Pointers()->At(index) : nullptr;
}

bool LeadsTo(const Feature* target, const KIVBaseUnknown& object) {
  if (!target || !target->IsStandIn()) return target == &object;
  return StandInOf(*target).object == &object || StandInOf(*target).feature == &object;
}

}  // namespace

bool HasAddedAttribute(Feature& feature, const Key& key) {
  return key.IsPublic() && VisitAdded(feature, [&](const Key& each) { return &each == &key; });
}

const Key* FindAttribute(Feature& feature, const KIVUnicodeString& name) {
  const Key* found = feature.type->FindKey(name);
  if (found && (!found->isOptional || feature.IsStartUp())) return found;
  const bool isAdded = VisitAdded(feature, [&](const Key& key) {
    found = &key;
    return key.IsPublic() && name == key.name.c_str();
  });
  return isAdded ? found : nullptr;
}

std::vector<const Key*> AttributesOf(Feature& feature) {
  std::vector<const Key*> keys;
  for (const Key* key : feature.type->keys) {
    if (!key->isOptional) keys.push_back(key);
  }
  std::unordered_set<const Key*> added;
  VisitAdded(feature, [&](const Key& key) {
    if (key.IsPublic() && !feature.type->Declares(key) && added.insert(&key).second) {
      keys.push_back(&key);
    }
    return false;
  });
  return keys;
}

std::pair<Feature*, const Key*> HolderOf(Feature& feature, const KIVUnicodeString& name) {
  if (!feature.IsAlive()) return {};
  if (const Key* const key = FindAttribute(feature, name)) return {&feature, key};
  if (feature.role == &ExtensionsKey()) return HolderOf(*feature.father, name);
  return {};
}

int SizeOf(Feature& feature, const Key& key) {
  return Blanks::Cover(feature, key) ? 0 : CountEntries(feature, key);
}

int CountEntries(Feature& feature, const Key& key) {
  if (key.Owns()) return CountShown(feature, key);
  const Value value = Lookup(feature, key);
  if (key.isList || !key.Points()) return value.Size();
  const Pointer* const pointer = PointerAt(value, 0);
  return pointer && !IsDead(pointer->target);
}

HRESULT Unset(Feature& feature, const Key& key) {
  if (key.Owns()) {
    if (!RemoveElements(OwnElementsOf(feature, key)) || !feature.IsAlive()) return E_FAIL;
    if (!feature.IsInstance()) return S_OK;
  }
  WriteSlot(feature, NewSlot(feature, key, Slot::kUnset));
  return S_OK;
}

HRESULT Reset(Feature& feature, const Key& key) {
  if (key.Owns()) {
    if (!RemoveElements(OwnElementsOf(feature, key)) || !feature.IsAlive()) return E_FAIL;
  }
  if (feature.StateOf(key) & ~Slot::kDeclaration) WriteSlot(feature, NewSlot(feature, key, 0));
  if (!key.Owns()) return S_OK;
  RestoreRemovedCopies(feature, key);
  for (const Held& copy : CopiesBelow(feature)) {
    if (copy->role == &key && copy->IsAlive() && copy->isStored) ResetAll(*copy);
  }
  return S_OK;
}

void ResetAll(Feature& feature) {
  for (const Key* key : AttributesOf(feature)) {
    if (feature.IsAlive()) (void)Reset(feature, *key);
  }
}

void ErasePlain(Feature& feature, const Key& key, int index) {
  if (key.HoldsTexts()) return ErasePlainOf<KIVUnicodeString>(feature, key, index);
  if (key.HoldsIntegers()) return ErasePlainOf<std::int32_t>(feature, key, index);
  ErasePlainOf<double>(feature, key, index);
}

Target TargetAt(Feature& feature, const Key& key, int index, int flavor) {
  if (flavor == DEFAULT_PRIORITY) flavor = feature.Flavor();
  // Reach may first replace a stand-in by a Dormant copy, and then wake that. It may load
  // documents, and so change anything: each try reads the pointer anew.
  for (int tries = 2;; --tries) {
    const Pointer* const pointer = PointerAt(Lookup(feature, key, flavor), index);
    if (!pointer) return {};
    if (flavor == DEFAULT_PRIORITY) flavor = pointer->holder->Flavor();
    Store* const store = StoreOf(*pointer->holder);
    Feature* const target = pointer->target;
    const bool hasTried = tries == 0 || (tries == 1 && target && target->IsStandIn());
    if (!target || target->life != Life::Dormant || hasTried) {
      return {SeenFrom(feature, *pointer), store, flavor};
    }
    Reach(*store, *target, flavor);
    if (!feature.IsAlive()) return {};
  }
}

KIVBaseUnknown_var ObjectOf(const Target& target, bool asFeature) {
  if (!target.feature) return nullptr;
  if (target.feature->IsAlive()) return target.feature;
  if (!target.feature->IsStandIn()) return nullptr;
  return ObjectBehind(*target.store, *target.feature, asFeature, target.flavor);
}

int IndexOfTarget(Feature& feature, const Key& key, KIVBaseUnknown& object) {
  constexpr int kShortList = 16;
  const Value value = Lookup(feature, key);
  const Feature* const target = AsFeature(&object);
  if (value.Size() == 0 || object.IsNull()) return -1;
  const PointerList& list = *value.slot->Pointers();
  if (target && value.level == &feature && list.Size() > kShortList) {
    const Pointer* first = nullptr;
    for (const Pointer* pointer : PointersAt(*target)) {
      const bool isInList = pointer->isInUse && pointer->holder == &feature && pointer->key == &key;
      if (isInList && (!first || pointer->place < first->place)) first = pointer;
    }
    return first ? list.IndexOf(*first) : -1;
  }
  int index = 0;
  // Compares addresses, up to the first stand-in: that may stand for the object.
  if (target && value.level == &feature) {
    for (; index < list.Size(); ++index) {
      const Feature* const entry = list.At(index).target;
      if (entry == target) return index;
      if (entry && entry->IsStandIn()) break;
    }
  }
  for (; index < SizeOf(feature, key); ++index) {
    const Target entry = TargetAt(feature, key, index, IN_SESSION);
    // Makes a stand-in note what it stands for, which LeadsTo compares.
    if (!target) ObjectOf(entry, false);
    if (LeadsTo(entry.feature, *object.GetImpl())) return index;
  }
  return -1;
}

std::vector<Feature*> TargetsFor(Feature& feature, const Key& key, Store& to) {
  std::vector<Feature*> targets;
  const Value value = Lookup(feature, key, IN_SESSION);
  if (value.Size() == 0) return targets;
  value.slot->Pointers()->ForEach([&](const Pointer& pointer) {
    Feature* const target = Transfer(*StoreOf(*value.level), SeenFrom(feature, pointer), to);
    targets.push_back(IsDead(target) ? nullptr : target);
  });
  return targets;
}

void WriteTargets(Feature& feature, const Key& key, std::span<Feature* const> targets) {
  Slot slot = NewSlot(feature, key, Slot::kHasValue);
  for (Feature* target : targets) {
    PointerList& list = slot.MakePointers();
    list.InsertAt(list.Size(), *new Pointer(&feature, &key, target));
  }
  WriteSlot(feature, std::move(slot));
}

HRESULT SetTarget(Feature& feature, const Key& key, Feature* target, int position) {
  if (!key.isList) {
    if (!target) return Unset(feature, key);
    WriteTargets(feature, key, {&target, 1});
    if (key.isSelf && target == &feature) BecomeStartUp(feature);
    return S_OK;
  }
  // `target` may be a stand-in, and loading the reference may bind it, which ends the stand-in.
  // `follows` then leads to the feature itself.
  const Pointer follows(&feature, &key, target);
  const int size = Lookup(feature, key).Size();
  if (position < 0 || position > size + 1) return E_FAIL;
  LocalizeTargets(feature, key);
  const int index = position == 0 ? size : position - 1;
  if (index < size) ErasePointer(feature, key, index);
  InsertPointer(feature, key, index, follows.target);
  return S_OK;
}

void LocalizeTargets(Feature& feature, const Key& key) {
  if (OwnValue(feature, key)) return;
  WriteTargets(feature, key, TargetsFor(feature, key, *StoreOf(feature)));
}

std::vector<Pointing> PointingAt(Feature& target, const Key* through) {
  std::vector<Pointing> pointing;
  Feature& top = TopOfCopies(target);
  if (target.reference && target.reference->IsWritable()) {
    for (const auto& [holder, key] : PointingAt(*target.reference, through)) {
      if (!key->IsReaimed() || !IsOrLiesBelow(*holder, top.reference)) continue;
      Feature* const copy = CounterpartBelow(top, *holder);
      const bool inherits = copy && !(copy->StateOf(*key) & (Slot::kHasValue | Slot::kUnset));
      if (inherits && copy != holder) pointing.emplace_back(copy, key);
    }
  }
  for (const Pointer* pointer : PointersAt(target)) {
    if (!pointer->isInUse || !pointer->holder->IsAlive()) continue;
    if (!through || pointer->key == through) pointing.emplace_back(pointer->holder, pointer->key);
  }
  return pointing;
}

}  // namespace kiv_feature
