#pragma once

// Reading values through the chain of references, and writing them. Indexes count from 0, positions
// are those of KIVISpecAttrAccess. All functions take a live feature; writes a writable one that
// has the attribute.

#include "platform/feature/store/Changes.h"
#include "platform/feature/store/Links.h"

namespace kiv_feature {

/// Whether the feature has an attribute that its start-up does not declare: one that was added to
/// it, or to a feature that it was made from.
bool HasAddedAttribute(Feature& feature, const Key& key);
inline bool HasAttribute(Feature& feature, const Key& key) {
  return feature.type->Declares(key) || HasAddedAttribute(feature, key);
}
/// The key of the attribute of that name; null when the feature lacks it.
const Key* FindAttribute(Feature& feature, const KIVUnicodeString& name);
/// The feature's public attributes: those of the catalog, then the added ones.
std::vector<const Key*> AttributesOf(Feature& feature);
/// The feature that has the attribute: `feature` itself or, when that is an extension without the
/// attribute, its base. Null when neither has it, for a null key and for a feature that is not
/// alive.
inline Feature* HolderOf(Feature& feature, const Key* key) {
  if (!key || !feature.IsAlive()) return nullptr;
  if (HasAttribute(feature, *key)) return &feature;
  return feature.role == &ExtensionsKey() ? HolderOf(*feature.father, key) : nullptr;
}
/// The feature that has the attribute of that name, which may be the base of an extension, and the
/// key of the attribute.
std::pair<Feature*, const Key*> HolderOf(Feature& feature, const KIVUnicodeString& name);

/// The slot from which a feature reads an attribute, and the feature in its chain of references
/// that has the slot. Not for owned attributes.
struct Value {
  const Slot* slot = nullptr;  ///< Null: there is none.
  Feature* level = nullptr;    ///< Null for the catalog's default.

  int Size() const { return slot ? slot->Size() : 0; }
};

inline Value Lookup(Feature& feature, const Key& key, int flavor = DEFAULT_PRIORITY) {
  for (Feature* level = &feature; level; level = Reference(*level, flavor)) {
    const Slot* const slot = level->FindSlot(key);
    if (slot && (slot->state & Slot::kHasValue)) return {slot, level};
    if (slot && (slot->state & Slot::kUnset)) return {};
  }
  return {key.defaultValue ? &*key.defaultValue : nullptr, nullptr};
}

/// The feature's own slot for the attribute, if that has a value; else null. For what is not
/// inherited, such as properties.
inline const Slot* OwnValue(const Feature& feature, const Key& key) {
  const Slot* const slot = feature.FindSlot(key);
  return slot && (slot->state & Slot::kHasValue) ? slot : nullptr;
}

/// The number of entries that the feature shows in the attribute, whatever its kind.
int SizeOf(Feature& feature, const Key& key);
/// Counts the entries for SizeOf, which calls this unless Blanks::Cover tells that there are none.
int CountEntries(Feature& feature, const Key& key);
HRESULT Unset(Feature& feature, const Key& key);
HRESULT Reset(Feature& feature, const Key& key);
void ResetAll(Feature& feature);

// Plain values: T is double, std::int32_t or KIVUnicodeString, as the key says.

/// The values that the feature shows, own or inherited. The span is valid until the next write.
template <class T>
std::span<const T> ReadPlain(Feature& feature, const Key& key) {
  const Slot* const slot = Lookup(feature, key).slot;
  return slot ? slot->Plain<T>() : std::span<const T>();
}

template <class T>
void WritePlain(Feature& feature, const Key& key, std::span<const T> values) {
  Slot slot = NewSlot(feature, key, Slot::kHasValue);
  slot.Fill(values);
  WriteSlot(feature, std::move(slot));
}

template <class T>
HRESULT WritePlainAt(Feature& feature, const Key& key, const T& value, int position) {
  if (!key.isList) {
    WritePlain<T>(feature, key, {&value, 1});
    return S_OK;
  }
  const std::span<const T> old = ReadPlain<T>(feature, key);
  if (position < 0 || position > int(old.size()) + 1) return E_FAIL;
  std::vector<T> values(old.begin(), old.end());
  if (position == 0 || position > int(values.size())) {
    values.push_back(value);
  } else {
    values[position - 1] = value;
  }
  WritePlain<T>(feature, key, values);
  return S_OK;
}

/// Takes the entry at the index, which must exist, out of a list.
void ErasePlain(Feature& feature, const Key& key, int index);

// Pointers

/// One entry of a pointing attribute, as a feature sees it that may inherit the attribute.
struct Target {
  /// What the entry leads to. A pointer that an instance inherits may lead to a copy below the
  /// instance: see *re-aimed* in KIVISpecAttrAccess.h. May be a stand-in or a removed feature; null
  /// for a null entry.
  Feature* feature = nullptr;
  Store* store = nullptr;  ///< The store of the feature that holds the entry.
  int flavor = DEFAULT_PRIORITY;
};

/// The entry at the index. Loads the target as far as the flavor allows.
Target TargetAt(Feature& feature, const Key& key, int index, int flavor = DEFAULT_PRIORITY);
/// The live object that the target is or, for a stand-in (see Links.h), stands for. With
/// `asFeature`, only a feature.
KIVBaseUnknown_var ObjectOf(const Target& target, bool asFeature);
/// The index of the object among the entries; -1 when absent.
int IndexOfTarget(Feature& feature, const Key& key, KIVBaseUnknown& object);

/// All entries of the attribute as the feature sees them, in the form in which a feature of the
/// store `to` can hold them (Transfer). Loads nothing.
std::vector<Feature*> TargetsFor(Feature& feature, const Key& key, Store& to);
void WriteTargets(Feature& feature, const Key& key, std::span<Feature* const> targets);
HRESULT SetTarget(Feature& feature, const Key& key, Feature* target, int position);
/// Makes an inherited list the feature's own, so that single entries can change.
void LocalizeTargets(Feature& feature, const Key& key);

/// A feature that points, and through which attribute.
using Pointing = std::pair<Feature*, const Key*>;
/// The live features that point at the target, through that attribute or, with null, through any.
/// Includes an instance that inherits its pointer, if that leads to the target when it is read
/// through the instance.
std::vector<Pointing> PointingAt(Feature& target, const Key* through);

}  // namespace kiv_feature
