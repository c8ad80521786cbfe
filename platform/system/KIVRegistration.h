#pragma once

// The macros with which interfaces and classes make themselves known; KIVBaseUnknown.h brings them
// along. They work before main, whatever the order of the source files, and inside namespaces.
// Applications that don't know each other may use one name for different things: see IdentityOf.

#include <cstddef>
#include <initializer_list>
#include <new>
#include <string_view>
#include <type_traits>
#include <typeinfo>

#include "platform/system/KIVBasicTypes.h"
#include "platform/system/KIVHashTable.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVSlabs.h"

class KIVBaseUnknown;
class KIVMetaClass;
template <class I>
class KIV_var;

enum KIVClassKind {
  /// A late type without a class of its own. Components can be of it, and extensions extend it.
  KIVLateTypeOnly = 0,
  /// A component, made with `new`. The name of its class is a late type.
  KIVImplementation = 1,
  /// One object for each component, made at first use, ended with the component. It must not keep
  /// a handle of its own component, or neither would ever end.
  KIVDataExtension = 2,
  /// Holds no data and answers one request; the object may then be used again for another
  /// component. A plain pointer to it is valid only as long as the reference that came with it is
  /// held.
  KIVCodeExtension = 3,
  KIVInterfaceKind = 8
};

/// Declares an interface or class, with its handle, lists and tables. May be repeated. While a type
/// is only declared, its handles can be stored, copied, compared and asked for other interfaces.
#define KIV_DECLARE(Type)                                   \
  class Type;                                               \
  using Type##_var = KIV_var<Type>;                         \
  using KIVListVal##Type##_var = KIVListVal<KIV_var<Type>>; \
  using KIVListPtr##Type = KIVListPtr<Type>;                \
  using KIVHashTab##Type = KIVHashTable<Type>;              \
  using KIVHashDic##Type = KIVHashDico<Type>;

/// Stands before the definition of an interface: KIV_DECLARE, and IID_<Interface>. With "" as
/// identifier it gets one (IdentityOf). Third argument: the interface it derives from, if any.
#define KIV_INTERFACE(Interface, identifier, ...)                                            \
  KIV_DECLARE(Interface)                                                                     \
  KIV_DETAIL_OWN inline constexpr IID IID_##Interface =                                      \
      kiv_detail::IdentityOf<Interface>(identifier, KIV_DETAIL_FILE);                        \
  KIV_DETAIL_OWN inline constinit kiv_detail::InterfaceKey KIVKeyOf##Interface{              \
      #Interface, IID_##Interface, kiv_detail::KeyOfBase<__VA_ARGS__>()};                    \
  KIV_DETAIL_OWN inline const bool KIVKnows##Interface =                                     \
      kiv_detail::Register(KIVKeyOf##Interface);                                             \
  [[maybe_unused]] constexpr kiv_detail::InterfaceTraits<&KIVKeyOf##Interface __VA_OPT__(, ) \
                                                             __VA_ARGS__>                    \
  KIVTraitsOf(kiv_detail::Tag<Interface>) {                                                  \
    return {};                                                                               \
  }

/// Stands in the body of a class and gives it its name at run time. Changes no access level.
#define KIV_CLASS(Class)                                                     \
  friend struct ::kiv_detail::ClassAccess;                                   \
  using KIVThisClass = Class;                                                \
  static KIVMetaClass& KIVStaticClass() {                                    \
    return ::kiv_detail::MetaClassOf<KIVThisClass>(#Class, KIV_DETAIL_FILE); \
  }                                                                          \
  KIVMetaClass& KIVDynamicClass() const override { return KIVStaticClass(); }

/// Stands in the source file of a class. Gives its base class, its KIVClassKind and a list of late
/// types. An extension extends these late types; it needs a default constructor, in which it cannot
/// reach its component yet. An implementation is of these late types, besides the one with its own
/// name. An empty list and "KIVNull" mean none.
#define KIV_DEFINE_CLASS(Class, Base, kind, ...)                                           \
  [[maybe_unused]] inline Base* KIVBaseClassOf(kiv_detail::Tag<Class>) { return nullptr; } \
  [[maybe_unused]] static const bool KIVDefines##Class =                                   \
      kiv_detail::Define<Class, Base, kind, kiv_detail::NamesLateType({__VA_ARGS__})>(     \
          {__VA_ARGS__});

/// Ties a class to an interface: the class answers it, and the interfaces from which it derives.
/// When the class inherits the interface along two ways, the way through the base in
/// KIV_DEFINE_CLASS is taken.
#define KIV_TIE(Interface, Class) KIV_DETAIL_TIE(CreateTIE, Interface, Class, nullptr)
#define KIV_BOA(Interface, Class) KIV_DETAIL_TIE(CreateBOA, Interface, Class, nullptr)

/// Ties a class to an interface that it answers only while `int test(KIVBaseUnknown* component)` is
/// not 0. Each query calls `test`.
#define KIV_TIE_IF(Interface, Class, test) KIV_DETAIL_TIE(CreateTIE, Interface, Class, test)

/// Ties a class to an interface that it can't inherit, since their operations clash. `Adapter`
/// implements the interface; each request makes one as `Adapter(Class*)`, which keeps the object
/// alive.
#define KIV_TIE_VIA(Interface, Class, Adapter)                      \
  void* CreateTIE##Interface##Class(KIVBaseUnknown* object) {       \
    return kiv_detail::Cast<Interface, Interface, Adapter>(object); \
  }                                                                 \
  [[maybe_unused]] static const bool KIVTies##Interface##Class =    \
      KIVDefines##Class &&                                          \
      kiv_detail::Tie<Interface, Interface, Class, Adapter>(CreateTIE##Interface##Class, nullptr);

/// Gives a late type its super type before main begins.
#define KIV_LATE_TYPE(lateType, superType)                                    \
  [[maybe_unused]] static const bool KIV_DETAIL_JOIN(KIVLateType, __LINE__) = \
      kiv_detail::DeclareLateType(lateType, superType);

// The macros above use what follows; nothing else should.

#define KIV_DETAIL_PASTE(a, b) a##b
#define KIV_DETAIL_JOIN(a, b) KIV_DETAIL_PASTE(a, b)
/// Each library has a variable or function of its own, whatever others have under that name.
#define KIV_DETAIL_OWN [[gnu::visibility("hidden")]]
/// A header has the same name wherever it is installed. A source file belongs to one library.
#define KIV_DETAIL_FILE (__INCLUDE_LEVEL__ ? __FILE_NAME__ : __FILE__)
#define KIV_DETAIL_TIE(Factory, Interface, Class, test)           \
  void* Factory##Interface##Class(KIVBaseUnknown* object) {       \
    return kiv_detail::Cast<Interface, Interface, Class>(object); \
  }                                                               \
  [[maybe_unused]] static const bool KIVTies##Interface##Class =  \
      KIVDefines##Class &&                                        \
      kiv_detail::Tie<Interface, Interface, Class, Class>(Factory##Interface##Class, test);

namespace kiv_detail {

template <class T>
struct Tag {};

/// Reads "{C6C3E55A-E151-11D4-9F02-00508B675461}"; without such a text, hashes the names.
constexpr IID MakeIID(std::string_view name, std::string_view text, std::string_view file = {}) {
  IID iid{};
  int digits = 0;
  for (const char digit : text) {
    if (digit == '{' || digit == '-' || digit == '}' || digits == 32) continue;
    const int value = digit <= '9' ? digit - '0' : (digit | 0x20) - 'a' + 10;
    iid.bytes[digits / 2] = static_cast<unsigned char>(iid.bytes[digits / 2] * 16 + value);
    ++digits;
  }
  if (iid != IID{}) return iid;
  std::uint64_t hash = 0xCBF29CE484222325;
  for (const std::string_view part : {name, file}) {
    for (const char c : part) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001B3;
  }
  for (unsigned char& byte : iid.bytes) {
    hash = hash * 0x5851F42D4C957F2D + 1;
    byte = static_cast<unsigned char>(hash >> 56);
  }
  return iid;
}

/// Tells an interface or class from all others: the identifier that it was given or, without one,
/// its full name ("acme::IRules") with the file that defines it.
template <class T>
constexpr IID IdentityOf(std::string_view identifier, std::string_view file) {
  std::string_view name = __PRETTY_FUNCTION__;  // "... [with T = acme::IRules; ...]"
  name.remove_prefix(name.find("T = "));
  return MakeIID(name.substr(0, name.find_first_of(";]")), identifier, file);
}

struct InterfaceKey {
  const char* name;
  IID iid;
  InterfaceKey* base;            // Null: derives from KIVBaseUnknown.
  KIVMetaClass* meta = nullptr;  // Set by Register.
};

template <InterfaceKey* interfaceKey, class BaseInterface = KIVBaseUnknown>
struct InterfaceTraits {
  static constexpr InterfaceKey* key = interfaceKey;
  using Base = BaseInterface;
};

template <class I>
using TraitsOf = decltype(KIVTraitsOf(Tag<I>()));
template <class T, class = void>
inline constexpr bool kIsInterface = false;
template <class T>
inline constexpr bool kIsInterface<T, std::void_t<TraitsOf<T>>> = true;
template <class... Base>
constexpr InterfaceKey* KeyOfBase() {
  InterfaceKey* key = nullptr;
  ((key = TraitsOf<Base>::key), ...);
  return key;
}

/// Makes an extension in the memory given, or an adapter for the object `behind`.
struct Maker {
  KIVBaseUnknown* (*make)(void* memory, KIVBaseUnknown* behind) = nullptr;
  std::size_t size = 0;
};
using CastFunction = void* (*)(KIVBaseUnknown*);
using Condition = int (*)(KIVBaseUnknown*);
using LateTypes = std::initializer_list<const char*>;

KIVMetaClass& MetaClassOf(const char* name, const IID& identity);
template <class C>
KIV_DETAIL_OWN KIVMetaClass& MetaClassOf(const char* name, std::string_view file) {
  static KIVMetaClass& meta = MetaClassOf(name, IdentityOf<C>("", file));
  return meta;
}
bool Register(InterfaceKey& key);
bool DeclareLateType(const char* lateType, const char* superType);
/// False for a class that C++ can't tell from one of another library.
bool DefineClass(KIVMetaClass& meta, const std::type_info& type, KIVMetaClass& base,
                 KIVClassKind kind, LateTypes lateTypes, Maker maker);
void AddTie(KIVMetaClass& meta, KIVMetaClass& interface, bool isInherited, CastFunction cast,
            Condition condition, Maker adapter);

template <class I>
KIV_DETAIL_OWN KIVMetaClass& InterfaceMeta() {
  InterfaceKey& key = *TraitsOf<I>::key;
  if (!key.meta) Register(key);
  return *key.meta;
}

/// Every class with KIV_CLASS has this as a friend, so that its private members can be reached
/// here.
struct ClassAccess {
  template <class C>
  static KIVMetaClass& Meta() {
    return C::KIVStaticClass();
  }
  template <class C>
  static KIVMetaClass& OwnMeta() {
    static_assert(std::is_same_v<typename C::KIVThisClass, C>, "KIV_CLASS is missing");
    return C::KIVStaticClass();
  }
  template <class C>
  static KIVBaseUnknown* MakeExtension(void* memory, KIVBaseUnknown*) {
    static_assert(alignof(C) <= KIVSlabs::kUnit && sizeof(C) <= UINT16_MAX);
    return ::new (memory) C();
  }
};

constexpr bool IsLateTypeName(std::string_view name) {
  return !name.empty() && name != "KIVNull" && name != "KIVnull";
}

constexpr bool NamesLateType(LateTypes lateTypes) {
  for (const char* name : lateTypes) {
    if (IsLateTypeName(name)) return true;
  }
  return false;
}

template <class C, class Base, KIVClassKind kind, bool hasLateType>
bool Define(LateTypes lateTypes) {
  static_assert(std::is_base_of_v<Base, C>);
  Maker maker;
  if constexpr (kind != KIVImplementation && hasLateType) {
    maker = {ClassAccess::MakeExtension<C>, sizeof(C)};
  }
  return DefineClass(ClassAccess::OwnMeta<C>(), typeid(C), ClassAccess::Meta<Base>(), kind,
                     lateTypes, maker);
}

/// Finds the interface `Wanted` in an object of class C, through the interface `Tied`; null when
/// the object is of another class.
template <class Wanted, class Tied, class C>
void* Cast(std::conditional_t<true, KIVBaseUnknown, C>* object) {
  static_assert(std::is_base_of_v<Tied, C>, "the class does not inherit the interface");
  C* const self = dynamic_cast<C*>(object);
  if constexpr (std::is_convertible_v<C*, Tied*>) {
    return static_cast<Wanted*>(static_cast<Tied*>(self));
  } else {
    const decltype(KIVBaseClassOf(Tag<C>())) base = self;
    return static_cast<Wanted*>(static_cast<Tied*>(base));
  }
}

template <class Wanted, class Tied, class C, class Answering>
bool Tie(CastFunction cast, Condition condition) {
  static_assert(
      requires { KIVBaseClassOf(Tag<C>()); }, "KIV_DEFINE_CLASS is missing before it");
  Maker adapter;
  if constexpr (!std::is_same_v<C, Answering>) {
    adapter.size = sizeof(Answering);
    adapter.make = [](void* memory, auto* behind) -> KIVBaseUnknown* {
      C* const self = dynamic_cast<C*>(behind);
      return self ? ::new (memory) Answering(self) : nullptr;
    };
  }
  AddTie(ClassAccess::OwnMeta<C>(), InterfaceMeta<Wanted>(), !std::is_same_v<Wanted, Tied>, cast,
         condition, adapter);
  using Base = typename TraitsOf<Wanted>::Base;
  if constexpr (kIsInterface<Base>) {
    Tie<Base, Tied, C, Answering>(Cast<Base, Tied, Answering>, condition);
  }
  return true;
}

}  // namespace kiv_detail
