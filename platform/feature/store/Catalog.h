#pragma once

// Catalogs, their start-ups and the keys of attributes. All of them live until the process ends.

#include <optional>

#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/store/Slot.h"
#include "platform/system/KIVHashIndex.h"

namespace kiv_feature {

struct StartUp;

/// The late types from which those of all start-ups derive.
inline constexpr char kAnyFeature[] = "KIVSpecObject";
inline constexpr char kSoundFeature[] = "KIVSpecObject_Sound";
inline constexpr char kBrokenFeature[] = "KIVSpecObject_Broken";

/// What the names of properties, and of the store's own attributes, begin with.
inline constexpr char kPropertyPrefix = '$';
inline constexpr char kInternalPrefix = '#';

struct Key;
/// The class name of keys, for KIV_CLASS.
using KIVSpecAttrKey = Key;

struct Key final : KIVISpecAttrKey {
  KIV_CLASS(KIVSpecAttrKey)

  Key(std::string_view name, int kind, bool isList) : name(name), kind(kind), isList(isList) {}

  const char* GetName() override { return name.c_str(); }
  int GetType() override { return isList ? tk_list : kind; }
  int GetListType() override { return isList ? kind : 0; }

  bool Owns() const { return kind == tk_specobject; }
  bool Points() const { return kind == tk_component || kind == tk_external; }
  bool HoldsTexts() const { return kind == tk_string || kind == tk_techno; }
  bool HoldsIntegers() const { return kind == tk_integer || kind == tk_boolean; }
  bool IsReaimed() const { return kind == tk_component && !isFixed; }
  bool IsProperty() const { return name[0] == kPropertyPrefix; }
  /// An attribute that callers see, rather than a property or one of the store's own.
  bool IsPublic() const { return !IsProperty() && name[0] != kInternalPrefix; }
  KIVISpecAttrKey* Interface() const { return const_cast<Key*>(this); }

  const std::string name;
  const int kind;  ///< The TCKind of the value or, in a list, of the elements.
  const bool isList;

  // The marks of the catalog
  bool isWatched = false;
  bool isFixed = false;
  bool isSelf = false;
  bool isShared = false;
  bool isOptional = false;
  bool isKept = false;
  std::optional<Slot> defaultValue;

  std::size_t index = SIZE_MAX;   ///< Among the keys of its start-up; SIZE_MAX for a loose key.
  mutable int observerCount = 0;  ///< Inputs that name this attribute, on any feature.
  mutable std::uint64_t changeCount = 0;
  mutable std::uint64_t blankBit = 0;  ///< See Blanks.
};

struct StartUp {
  /// Whether the key is one of this start-up or of a super type.
  bool Lists(const Key& key) const { return key.index < keys.size() && keys[key.index] == &key; }
  /// Whether every feature of the type has the attribute.
  bool Declares(const Key& key) const { return Lists(key) && !key.isOptional; }
  const Key* FindKey(const KIVUnicodeString& name) const;
  /// The key for an attribute that a file names: the start-up's own key of that name and kind, else
  /// a loose one (LooseKey).
  const Key& KeyFor(std::string_view name, int kind, bool isList) const;

  std::string name;
  KIVUnicodeString displayName;  ///< The name again, as callers get it.
  std::string catalog;
  const StartUp* super = nullptr;
  const KIVMetaClass* lateType = nullptr;
  bool isMissing = false;
  Feature* feature = nullptr;    ///< Dormant when the start-up is missing.
  std::vector<const Key*> keys;  ///< Those of the super types first.
  std::vector<std::pair<KIVUnicodeString, const Key*>> publicKeys;
  KIVHashIndex publicNames;  ///< The positions in `publicKeys`, by name.
};

inline const Key* AsKey(KIVISpecAttrKey* key) { return static_cast<const Key*>(key); }
bool IsValueKind(int kind);

/// The key of an attribute that no catalog declares: one for each name and kind.
const Key& LooseKey(std::string_view name, int kind, bool isList);

/// The store's own attributes.
const Key& DisplayNameKey();
const Key& SyncStampKey();
const Key& ExtensionsKey();
const Key& InactiveKey();

/// The start-ups of a catalog, read from the data folder at first use; null for an unknown one.
const std::vector<const StartUp*>* OpenCatalog(std::string_view catalog);
/// The start-up of that name; null when it or the catalog is unknown.
const StartUp* FindStartUp(std::string_view name, std::string_view catalog);
/// Stands for a start-up that a file names but no catalog has. Features made from it are broken
/// (Feature::IsBroken).
const StartUp& MissingStartUp(std::string_view name, std::string_view catalog);

}  // namespace kiv_feature
