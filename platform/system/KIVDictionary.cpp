/*
 * Keeps the process-wide dictionary of classes, interfaces and late types, and works out which
 * class answers which interface for a type. The registration functions near the end fill it with
 * bases, late types, extensions and ties. Resolve then flattens the lineage of a type into chains
 * of answers, one chain for each interface number, in the order in which they are asked. A change
 * to a lineage, an extension or a tie must drop the resolved types through ForgetResolved, or they
 * go on answering from the old state.
 */
#include "platform/system/KIVDictionary.h"

#include <dlfcn.h>

#include <algorithm>
#include <cstring>
#include <map>

#include "platform/system/KIVLog.h"

namespace kiv_detail {
namespace {

using TypeList = std::vector<const Type*>;

bool Contains(const TypeList& types, const Type* type) {
  return std::find(types.begin(), types.end(), type) != types.end();
}

void CollectLineage(const Type* type, TypeList& lineage) {
  // A type keeps the place where it was first met. The test also ends the recursion when two paths
  // lead to the same type. The order of the calls below is the order of precedence: super type,
  // late types, then the C++ base.
  if (!type || Contains(lineage, type)) return;
  lineage.push_back(type);
  CollectLineage(type->superType, lineage);
  for (const Type* lateType : type->lateTypes) CollectLineage(lateType, lineage);
  CollectLineage(type->base, lineage);
}

bool DerivesFrom(const Type* derived, const Type* base) {
  // Starts at the base, so a type does not derive from itself. RankedExtensions depends on that
  // when it compares a candidate with the whole list, itself included.
  for (const Type* type = derived->base; type; type = type->base) {
    if (type == base) return true;
  }
  return false;
}

/// The extensions of one type, in the order in which they are asked: by name, but a derived class
/// before its base.
TypeList RankedExtensions(const Type& type) {
  TypeList waiting(type.extensions.begin(), type.extensions.end());
  // Sorting by name makes the result independent of the order in which libraries register, except
  // among extensions of the same name.
  std::stable_sort(waiting.begin(), waiting.end(),
                   [](const Type* a, const Type* b) { return a->m_name < b->m_name; });
  const auto isMostDerived = [&](const Type* candidate) {
    return std::none_of(waiting.begin(), waiting.end(),
                        [&](const Type* other) { return DerivesFrom(other, candidate); });
  };
  TypeList ranked;
  // Takes the first by name from which no other waiting one derives. If Z derives from A, and M
  // stands alone, the sorted list A, M, Z gives M, then Z, then A. There is always such a
  // candidate, because DefineClass admits no cycle of bases.
  while (!waiting.empty()) {
    const auto next = std::find_if(waiting.begin(), waiting.end(), isMostDerived);
    ranked.push_back(*next);
    waiting.erase(next);
  }
  return ranked;
}

const void* LibraryOf(CastFunction code) {
  Dl_info info{};
  // Null when no library is found for the address. Two such functions count as being from the same
  // library, so TellOfUnasked keeps quiet about them.
  return dladdr(reinterpret_cast<void*>(code), &info) ? info.dli_fbase : nullptr;
}

/// The class to make in place of a data extension: one that derives from it, if the type has one,
/// so that a component has the data only once.
const Type* StandIn(const Type* extension, const TypeList& allRanked) {
  if (extension->m_kind != KIVDataExtension) return extension;
  // Goes on from the class it finds, until none derives from it any more. With C derived from B
  // and D from C, both B and C lead to D, whichever is met first.
  for (const Type* other : allRanked) {
    if (other->m_kind == KIVDataExtension && DerivesFrom(other, extension)) {
      return StandIn(other, allRanked);
    }
  }
  return extension;
}

/// The hash of a name. Of a name with eight letters or more, only the length, the first eight and
/// the last eight count, which tell nearly all names apart.
std::size_t HashOf(std::string_view name) {
  std::uint64_t start, end;
  // The copies below need eight letters, or they would read beyond the name. In a name of ten
  // letters they overlap: the first takes letters 1 to 8, the second 3 to 10.
  if (name.size() < sizeof start) return std::hash<std::string_view>()(name);
  std::memcpy(&start, name.data(), sizeof start);
  std::memcpy(&end, name.data() + name.size() - sizeof end, sizeof end);
  return (start + name.size()) * 0x9E3779B97F4A7C15 + end;
}

std::size_t HashOf(const IID& iid) {
  std::uint64_t halves[2];
  std::memcpy(halves, iid.bytes, sizeof halves);
  return halves[0] ^ halves[1];
}

bool IsSame(std::string_view a, std::string_view b) { return a == b; }

bool IsSame(const IID& a, const IID& b) { return std::memcmp(&a, &b, sizeof a) == 0; }

}  // namespace

template <class Key>
inline Type* Dictionary::Index<Key>::Find(const Key& key) const {
  // Different keys may share a hash, so the full key of the entry is compared as well.
  const int at = m_index.Find(HashOf(key), [&](int i) { return IsSame(m_entries[i].first, key); });
  return at == KIVHashIndex::kNone ? nullptr : m_entries[at].second;
}

template <class Key>
void Dictionary::Index<Key>::Add(const Key& key, Type* type) {
  // The first type with a key keeps it. Of two types with the same name, a search by name finds
  // the earlier one, and the other can be found by its identity.
  if (Find(key)) return;
  m_index.Append(HashOf(key));
  // Appended in step with the index, whose positions are used as positions in this list.
  m_entries.emplace_back(key, type);
}

Dictionary& Dictionary::Get() {
  // Made at first use, so it is there for registrations during static initialization in whatever
  // order they run. It is never destroyed, so it also outlasts static destructors.
  static Dictionary& dictionary = *new Dictionary;
  return dictionary;
}

Dictionary::Dictionary() {
  m_root = &Identified(IID_KIVBaseUnknown, "KIVBaseUnknown");
  m_root->m_kind = KIVInterfaceKind;
  m_root->interfaceNumber = ++m_interfaceCount;
  // Both names and both identities lead to the one root type, so a query for either gets the same
  // answers.
  m_byName.Add("IUnknown", m_root);
  m_byIdentity.Add(IID_IUnknown, m_root);
  const CastFunction itself = [](KIVBaseUnknown* object) -> void* { return object; };
  m_root->ties.push_back({m_root, false, itself, nullptr, {}});
}

Type* Dictionary::Find(std::string_view name) const { return m_byName.Find(name); }

Type* Dictionary::Find(const IID& identity) const { return m_byIdentity.Find(identity); }

Type& Dictionary::Add(std::string_view name) {
  Type& type = m_types.emplace_back(name);
  // The index gets the type's own name, not the caller's text, which may not live as long.
  m_byName.Add(type.m_name, &type);
  return type;
}

Type& Dictionary::Named(std::string_view name) {
  Type* const known = Find(name);
  return known ? *known : Add(name);
}

Type& Dictionary::Identified(const IID& identity, std::string_view name) {
  // The identity decides, and the name is then ignored. Otherwise a type known by name alone
  // receives the identity. If that name already belongs to another identity, a second type with
  // the same name is added.
  if (Type* const known = Find(identity)) return *known;
  Type& first = Named(name);
  Type& type = first.identity == IID{} ? first : Add(name);
  type.identity = identity;
  m_byIdentity.Add(identity, &type);
  return type;
}

Type& Dictionary::AddInterface(const InterfaceKey& key) {
  Type& interface = Identified(key.iid, key.name);
  interface.m_kind = KIVInterfaceKind;
  interface.base = key.base ? &Type::Of(*key.base->meta) : m_root;
  // A second registration of the same interface keeps its number, because the answers of resolved
  // types are indexed by it.
  if (interface.interfaceNumber == 0) interface.interfaceNumber = ++m_interfaceCount;
  return interface;
}

bool Dictionary::IsTaken(const Type& type, const std::type_info& cppType) const {
  // A type that has been defined is taken if another C++ class claims it. One that has not is
  // taken if it shares its name with an earlier type and its type_info with some defined one,
  // which happens when the dynamic linker merges two classes of the same name.
  if (type.cppType) return type.cppType != &cppType;
  return Find(type.m_name) != &type &&
         std::any_of(m_types.begin(), m_types.end(),
                     [&](auto& other) { return other.cppType == &cppType; });
}

void Dictionary::SetSuperType(Type& lateType, Type& superType) {
  if (lateType.superType == &superType) return;
  TypeList ancestors;
  CollectLineage(&superType, ancestors);
  // Refuses a cycle without a word: once A is below B, a request to put B below A changes nothing.
  if (Contains(ancestors, &lateType)) return;
  lateType.superType = &superType;
  // Resolved types without this late type in their lineage are not affected, so the caches survive
  // if there are no others.
  const auto isAffected = [&](const Type* type) { return Contains(type->lineage, &lateType); };
  if (std::any_of(m_resolved.begin(), m_resolved.end(), isAffected)) ForgetResolved();
}

void Dictionary::ForgetResolved() {
  if (m_resolved.empty()) return;
  std::fill(std::begin(s_shortcuts), std::end(s_shortcuts), Shortcut());
  for (Type* type : m_resolved) type->isResolved = false;
  m_resolved.clear();
}

void Dictionary::NumberExtension(const Type& extension) {
  // Checked before counting, so that the number cannot pass 65535 and wrap around to 0.
  KIV_ASSERT(m_extensionCount < UINT16_MAX);
  extension.extensionNumber = ++m_extensionCount;
}

std::uint16_t Dictionary::NumberOf(Type& lateType) {
  if (lateType.lateTypeNumber == 0) {
    // The number is also the place in s_lateTypes, so the limit must be checked before the write
    // below.
    KIV_ASSERT(m_lateTypeCount + 1 < kLateTypeLimit);
    lateType.lateTypeNumber = static_cast<std::uint16_t>(++m_lateTypeCount);
    s_lateTypes[lateType.lateTypeNumber] = &lateType;
  }
  return lateType.lateTypeNumber;
}

void Dictionary::Resolve(Type& type) {
  type.lineage.clear();
  CollectLineage(&type, type.lineage);

  std::vector<TypeList> rankedByAncestor;
  TypeList allRanked;
  for (const Type* ancestor : type.lineage) {
    const TypeList& ranked = rankedByAncestor.emplace_back(RankedExtensions(*ancestor));
    TellOfUnasked(*ancestor, ranked);
    allRanked.insert(allRanked.end(), ranked.begin(), ranked.end());
  }

  // Interface numbers index the table directly, hence the extra slot: 40 interfaces need places 0
  // to 40, with 0 standing for an interface that has no number.
  type.answers.assign(m_interfaceCount + 1, nullptr);
  // At each step of the lineage the extensions come before the class itself, and a nearer ancestor
  // before a farther one. Null as extension marks an answer by the class itself.
  for (std::size_t i = 0; i < type.lineage.size(); ++i) {
    for (const Type* extension : rankedByAncestor[i]) {
      AddAnswers(type, *extension, StandIn(extension, allRanked));
    }
    AddAnswers(type, *type.lineage[i], nullptr);
  }
  type.isResolved = true;
  m_resolved.push_back(&type);
}

/// Of two classes that answer an interface for one type without a condition, only the first is ever
/// asked. Within a library somebody has meant that. Of two libraries neither knows.
void Dictionary::TellOfUnasked(const Type& type, const TypeList& ranked) {
  std::map<const Type*, std::pair<const Type*, CastFunction>> asked;
  for (const Type* extension : ranked) {
    for (const TieRow& tie : extension->ties) {
      // A tie with a condition may decline, so a later class can still be asked. Inherited ties
      // are passed over too.
      if (tie.isInherited || tie.condition) continue;
      const auto& [first, cast] =
          asked.try_emplace(tie.interface, extension, tie.cast).first->second;
      // A derived class that comes before its own base is no conflict. The insertion stands last,
      // so that it records real conflicts alone; it also keeps a pair from being reported again
      // when types are resolved anew.
      if (first == extension || DerivesFrom(first, extension) ||
          LibraryOf(cast) == LibraryOf(tie.cast) ||
          !m_unasked.emplace(tie.interface, extension).second) {
        continue;
      }
      KIVSysLogAbend(("Two libraries answer " + tie.interface->m_name + " for " + type.m_name +
                      ". The class " + first->m_name + " is asked, and " + extension->m_name +
                      " never is.")
                         .c_str());
    }
  }
}

/// Lets `type` answer the interfaces to which the class `tied` is tied, and their base interfaces.
/// A query tries a tie to the very interface that it asks for before a tie to a derived one.
void Dictionary::AddAnswers(Type& type, const Type& tied, const Type* extension) {
  // Direct ties first, then inherited ones, but within this class only. Answers go to the end of
  // the chain, so even an inherited tie of an earlier class comes before a direct one of a later
  // class.
  for (const bool inherited : {false, true}) {
    for (const TieRow& tie : tied.ties) {
      if (tie.isInherited != inherited) continue;
      Answer** end = &type.answers[tie.interface->interfaceNumber];
      while (*end) end = &(*end)->next;
      *end = &m_answers.emplace_back(Answer{tie, extension});
    }
  }
}

// What the registration macros call

KIVMetaClass& MetaClassOf(const char* name, const IID& identity) {
  Dictionary& dictionary = Dictionary::Get();
  Type& type = dictionary.Identified(identity, name);
  // The name was known merely as a late type, or not at all. As an implementation it gets the root
  // as base, which changes its lineage. DefineClass may set another kind and base later.
  if (type.m_kind == KIVLateTypeOnly) {
    type.m_kind = KIVImplementation;
    type.base = &dictionary.Root();
    dictionary.ForgetResolved();
  }
  return type;
}

bool Register(InterfaceKey& key) {
  if (key.meta) return true;
  // The base comes first, because AddInterface follows its `meta`, which must not be null by then.
  if (key.base) Register(*key.base);
  key.meta = &Dictionary::Get().AddInterface(key);
  return true;
}

bool DeclareLateType(const char* lateType, const char* superType) {
  return KIVMetaClass::DeclareLateType(lateType, superType) != nullptr;
}

bool DefineClass(KIVMetaClass& meta, const std::type_info& cppType, KIVMetaClass& base,
                 KIVClassKind kind, LateTypes lateTypes, Maker maker) {
  Dictionary& dictionary = Dictionary::Get();
  Type& type = Type::Of(meta);
  // Keeps the chain of bases free of cycles. DerivesFrom and RankedExtensions would not end
  // otherwise.
  KIV_ASSERT(&meta != &base && !DerivesFrom(&Type::Of(base), &type));
  if (dictionary.IsTaken(type, cppType)) {
    KIVSysLogAbend(("Two libraries have a class " + type.m_name +
                    ", and C++ takes them for one. The second one answers nothing: put it into a "
                    "namespace of your own.")
                       .c_str());
    return false;
  }
  type.cppType = &cppType;
  type.m_kind = kind;
  type.base = &Type::Of(base);
  type.maker = maker;
  for (const char* name : lateTypes) {
    if (!IsLateTypeName(name)) continue;
    Type& lateType = dictionary.Named(name);
    // The link runs in opposite directions. An implementation points to its late types, which
    // thereby enter its lineage; a late type points to its extensions, which RankedExtensions
    // collects from there.
    if (kind == KIVImplementation) {
      type.lateTypes.push_back(&lateType);
    } else {
      lateType.extensions.push_back(&type);
    }
  }
  dictionary.ForgetResolved();
  return true;
}

void AddTie(KIVMetaClass& meta, KIVMetaClass& interface, bool isInherited, CastFunction cast,
            Condition condition, Maker adapter) {
  Type::Of(meta).ties.push_back({&Type::Of(interface), isInherited, cast, condition, adapter});
  Dictionary::Get().ForgetResolved();
}

}  // namespace kiv_detail

// Defined in this file, and not with the rest of KIVMetaClass, so that the compiler can put the
// search of the dictionary into these functions.

KIVMetaClass* KIVMetaClass::Find(const char* name) {
  return name ? kiv_detail::Dictionary::Get().Find(name) : nullptr;
}

KIVMetaClass* KIVMetaClass::Find(const IID& iid) { return kiv_detail::Dictionary::Get().Find(iid); }
