#pragma once

// Reading values through the chain of references, and writing them. Indexes count from 0, positions
// are those of KIVISpecAttrAccess. All functions take a live feature; writes a writable one that
// has the attribute.

#include "platform/feature/store/Changes.h"
#include "platform/feature/store/Links.h"

namespace kiv_feature {

/// For an attribute that is not declared for the whole type.
bool HasAddedAttribute(Feature& feature, const Key& key);
inline bool HasAttribute(Feature& feature, const Key& key) {
  return feature.type->Declares(key) || HasAddedAttribute(feature, key);
}
/// Null when it lacks the attribute.
const Key* FindAttribute(Feature& feature, const KIVUnicodeString& name);
/// The public ones: those of the catalog, then the added ones.
std::vector<const Key*> AttributesOf(Feature& feature);
/// The feature that answers for the attribute: an extension leaves to its base what it lacks. Null
/// when there is none, and for a null object or key.
inline Feature* HolderOf(Feature& feature, const Key* key) {
  if (!key || !feature.IsAlive()) return nullptr;
  if (HasAttribute(feature, *key)) return &feature;
  return feature.role == &ExtensionsKey() ? HolderOf(*feature.father, key) : nullptr;
}
/// The same for a name; gives the key as well.
std::pair<Feature*, const Key*> HolderOf(Feature& feature, const KIVUnicodeString& name);

/// Where the value of an attribute that does not own lies.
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

/// Its own slot with a value, as for properties, which are not inherited.
inline const Slot* OwnValue(const Feature& feature, const Key& key) {
  const Slot* const slot = feature.FindSlot(key);
  return slot && (slot->state & Slot::kHasValue) ? slot : nullptr;
}

/// The number of entries that count, whatever the kind.
int SizeOf(Feature& feature, const Key& key);
/// The same for one that Blanks do not cover.
int CountEntries(Feature& feature, const Key& key);
HRESULT Unset(Feature& feature, const Key& key);
HRESULT Reset(Feature& feature, const Key& key);
void ResetAll(Feature& feature);

// Plain values: T is double, std::int32_t or KIVUnicodeString, as the key says.

/// Valid until the next write.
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

/// The index must exist.
void ErasePlain(Feature& feature, const Key& key, int index);

// Pointers

/// An entry as a feature sees it.
struct Target {
  Feature* feature = nullptr;  ///< Re-aimed; a stand-in, or in any state; null for a null entry.
  Store* store = nullptr;      ///< Of the feature that holds the entry.
  int flavor = DEFAULT_PRIORITY;
};

/// Tries to bring the target within reach.
Target TargetAt(Feature& feature, const Key& key, int index, int flavor = DEFAULT_PRIORITY);
/// The live object behind it.
KIVBaseUnknown_var ObjectOf(const Target& target, bool asFeature);
/// Whether a pointer leads to nothing, or to something that was deleted.
bool IsDead(const Feature* target);
/// -1 when absent.
int IndexOfTarget(Feature& feature, const Key& key, KIVBaseUnknown& object);

/// All entries as it sees them, fit for the store `to`. Loads nothing.
std::vector<Feature*> TargetsFor(Feature& feature, const Key& key, Store& to);
void WriteTargets(Feature& feature, const Key& key, std::span<Feature* const> targets);
HRESULT SetTarget(Feature& feature, const Key& key, Feature* target, int position);
/// Makes an inherited list the feature's own, so that single entries can change.
void LocalizeTargets(Feature& feature, const Key& key);

/// A feature that points, and through which attribute.
using Pointing = std::pair<Feature*, const Key*>;
/// The live features whose own or re-aimed pointers lead here; `through` may be null.
std::vector<Pointing> PointingAt(Feature& target, const Key* through);

}  // namespace kiv_feature
