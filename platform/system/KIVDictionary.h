#pragma once

// Private to platform/system: keeps what the registration macros have registered, and works out
// from it which class answers which interface.

#include <deque>
#include <set>
#include <string_view>
#include <vector>

#include "platform/system/KIVMetaClass.h"

namespace kiv_detail {

struct Type;

/// What one KIV_TIE line registers, once for its interface and once for each base of it.
struct TieRow {
  const Type* interface;
  bool isInherited;
  CastFunction cast;
  Condition condition;
  Maker adapter;
};

/// One way to answer an interface on a type. The ways are chained in the order in which they are
/// tried.
struct Answer {
  TieRow tie;
  const Type* extension;  // The class to make; null when the component itself answers.
  Answer* next = nullptr;

  // The last cast, kept since all objects with one virtual table have the interface at one
  // distance.
  const void* layout = nullptr;
  std::ptrdiff_t distance = 0;
};

/// All that is registered for an interface, a class or a late type. A late type is also the first
/// class of its name. Others see it as a KIVMetaClass.
struct Type final : KIVMetaClass {
  explicit Type(std::string_view name) : KIVMetaClass(name) {}

  static Type& Of(const KIVMetaClass& meta) {
    return static_cast<Type&>(const_cast<KIVMetaClass&>(meta));
  }

  using KIVMetaClass::m_kind;
  using KIVMetaClass::m_name;

  // As registered
  Type* base = nullptr;           // Base class, or base interface.
  Type* superType = nullptr;      // Of a late type.
  std::vector<Type*> lateTypes;   // Late types of an implementation, besides its name.
  std::vector<Type*> extensions;  // The classes that extend this type.
  std::vector<TieRow> ties;
  Maker maker;
  const std::type_info* cppType = nullptr;    // Of a class that has been defined.
  IID identity{};                             // Of an interface or class.
  unsigned interfaceNumber = 0;               // From 1 on; 0: no interface.
  std::uint16_t lateTypeNumber = 0;           // From 1 on, once a component bears it.
  mutable std::uint16_t extensionNumber = 0;  // From 1 on, once a data extension of it is made.

  // Of a code extension: the objects kept for the next request. Each points at the next one.
  mutable KIVBaseUnknown* spares = nullptr;
  mutable int spareCount = 0;

  // Worked out from the members above, at the first use after a registration.
  bool isResolved = false;
  std::vector<const Type*> lineage;  // Itself, then its ancestors, nearest first.
  std::vector<Answer*> answers;      // By interface number.
};

/// Remembers how a query went, so that the next one for the same interface, on a component of the
/// same kind, need not search the dictionary. It is kept only where the next query must go the same
/// way: the first class that was asked gave the interface, without a condition or an adapter, or no
/// class has it. Using a shortcut reads one cache line, searching the dictionary six, each after
/// the other.
struct alignas(32) Shortcut {
  enum class Way : std::uint8_t { Unknown, NoAnswer, Component, DataExtension, CodeExtension };

  // The query: which interface, asked of what kind of component.
  const KIVMetaClass* interface = nullptr;
  const void* layout = nullptr;
  std::uint16_t lateType = 0;

  Way way = Way::Unknown;
  std::int16_t distance = 0;          // From the answering KIVBaseUnknown to the interface.
  std::uint16_t extensionNumber = 0;  // Of a data extension.
  const Type* extension = nullptr;    // Its class.
};

/// All types by name and identifier. Lives as long as the process, and can be used before main.
class Dictionary {
 public:
  static Dictionary& Get();

  /// The class KIVBaseUnknown, which is also the interface that every component answers.
  Type& Root() { return *m_root; }
  Type* Find(std::string_view name) const;
  Type* Find(const IID& iid) const;
  /// The type of that name. For an unknown name a late type is made.
  Type& Named(std::string_view name);
  /// The interface or class of that identity. When several share a name, the first is found by it.
  Type& Identified(const IID& identity, std::string_view name);
  const std::deque<Type>& Types() const { return m_types; }

  Type& AddInterface(const InterfaceKey& key);
  /// Whether another library has defined a class that C++ takes for this one.
  bool IsTaken(const Type& type, const std::type_info& cppType) const;
  void SetSuperType(Type& lateType, Type& superType);
  /// Call this after each registration: what was worked out from the earlier ones is dropped.
  void ForgetResolved();

  std::uint16_t NumberOf(Type& lateType);
  static std::uint16_t NumberOfExtension(const Type& extension) {
    if (extension.extensionNumber == 0) Get().NumberExtension(extension);
    return extension.extensionNumber;
  }
  static Type& LateType(std::uint16_t number) { return *s_lateTypes[number]; }

  static Type& Resolved(Type& type) {
    if (!type.isResolved) Get().Resolve(type);
    return type;
  }
  static Answer* FirstAnswer(Type& type, const Type& interface) {
    const std::vector<Answer*>& answers = Resolved(type).answers;
    const unsigned number = interface.interfaceNumber;
    return number < answers.size() ? answers[number] : nullptr;
  }
  /// Where the shortcut for this query is kept. Another query's shortcut may be there.
  static Shortcut& PlaceOfShortcut(const KIVMetaClass& interface, const void* layout,
                                   std::uint16_t lateType) {
    const std::uint64_t key =
        std::uintptr_t(&interface) + (std::uintptr_t(layout) << 20) + lateType;
    return s_shortcuts[key * 0x9E3779B97F4A7C15 >> (64 - kShortcutBits)];
  }

 private:
  /// A hash table of types. A query by name or identifier costs little more than this look-up, and
  /// std::unordered_map would spend as long on its division as the query does on everything.
  template <class Key>
  class Index {
   public:
    Type* Find(const Key& key) const;
    /// Adds a type. When the key is taken, it keeps its type.
    void Add(const Key& key, Type* type);

   private:
    KIVHashIndex m_index;
    std::vector<std::pair<Key, Type*>> m_entries;
  };

  Dictionary();
  Type& Add(std::string_view name);
  void NumberExtension(const Type& extension);
  void Resolve(Type& type);
  void TellOfUnasked(const Type& type, const std::vector<const Type*>& ranked);
  void AddAnswers(Type& type, const Type& tied, const Type* extension);

  static constexpr std::size_t kLateTypeLimit = 1 << 16;
  static inline Type* s_lateTypes[kLateTypeLimit];
  static constexpr int kShortcutBits = 12;
  static constinit inline Shortcut s_shortcuts[1 << kShortcutBits];

  std::deque<Type> m_types;
  std::deque<Answer> m_answers;  // Never shrinks: a query under way outlives a new registration.
  Index<std::string_view> m_byName;
  Index<IID> m_byIdentity;
  std::vector<Type*> m_resolved;
  std::set<std::pair<const Type*, const Type*>> m_unasked;  ///< Told: an interface, and a class.
  Type* m_root;
  unsigned m_interfaceCount = 0;
  unsigned m_lateTypeCount = 0;
  std::uint16_t m_extensionCount = 0;
};

}  // namespace kiv_detail
