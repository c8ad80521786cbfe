#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>
#include <utility>

#include "platform/system/KIVAssert.h"
#include "platform/system/KIVBasicTypes.h"
#include "platform/system/KIVRegistration.h"
#include "platform/system/KIVSlabs.h"
#include "platform/system/KIVUnicodeString.h"

namespace kiv_detail {
struct ExtensionSlot;
class Components;
class Subscriptions;

/// What a query has found: the interface, and the object that counts the reference on it.
struct Found {
  void* pointer = nullptr;
  KIVBaseUnknown* counted = nullptr;
};

[[noreturn]] void ThrowNullHandle();
}  // namespace kiv_detail

/// The states that ChangeComponentState tells of.
enum KIVComponentState {
  KIVComponentLive = 0,     ///< Also after the undo of a removal.
  KIVComponentRemoved = 1,  ///< Undo can bring it back. Extensions stop pointing at others.
  KIVComponentGone = 2      ///< Removed for good, or unloaded. Extensions drop all they hold.
};

/// Base of every object that is handed from one library or subsystem to another. Interfaces and
/// classes derive from it **virtually**; cast down with dynamic_cast.
///
/// A *component* is one implementation object together with the *extensions* that are registered
/// for its late type. It makes no difference which of them is asked: the component answers. All
/// calls come on the application thread.
class KIVBaseUnknown : public KIVSlabAllocated {
 public:
  KIVBaseUnknown() = default;
  /// A copy is a new component of the same late type, without extensions or subscriptions.
  KIVBaseUnknown(const KIVBaseUnknown& other) noexcept
      : m_lateType(other.m_role == Role::Component ? other.m_lateType : 0) {}
  KIVBaseUnknown& operator=(const KIVBaseUnknown&) noexcept { return *this; }
  virtual ~KIVBaseUnknown();

  // Life time. A new object starts with one reference, which belongs to its maker. An object that
  // is a local variable or a member never gives that reference back. So handles may hold it, and
  // never delete it.

  /// Takes one more reference, which keeps the component alive. Give it back through the same
  /// pointer.
  unsigned long AddRef() const { return ++Counted()->m_references; }
  /// Gives a reference back. With the last one, the extensions are destroyed, then the component.
  unsigned long Release() const { return Counted()->DropReference(); }
  /// References on the component; each code extension in use counts as one.
  unsigned long GetReferenceCount() const { return GetImpl()->m_references; }

  // Interfaces. Handles (KIV_var) are the usual way to ask.

  /// Gives the interface, with a reference, and S_OK. When the component doesn't answer it, gives
  /// null and E_NOINTERFACE, which is normal and cheap. IID_IUnknown and IID_KIVBaseUnknown give
  /// the component.
  HRESULT QueryInterface(const IID& iid, void** out) const;
  /// The interface of that name, with a reference; null when the component doesn't answer it, and
  /// for an unknown name.
  void* QueryInterface(const char* interfaceName) const;

  /// Whether the component answers the interface. Makes no extension and takes no reference. False
  /// for null. In a loop, look the name up once with KIVMetaClass::Find.
  bool Answers(const KIVMetaClass* interface) const;
  bool Answers(const char* interfaceName) const;
  bool Answers(const IID& iid) const;
  template <class I>
  KIV_DETAIL_OWN bool Answers() const {
    return Answers(&kiv_detail::InterfaceMeta<I>());
  }

  // Identity

  /// With 0, gives the component: the one pointer to compare and to hash, and never null. With 1,
  /// gives the extension of which this pointer is an interface; null when it is an interface of the
  /// component itself. Both are borrowed.
  KIVBaseUnknown* GetImpl(int which = 0) const {
    if (which != 0) return GetExtension();
    return m_role == Role::Component ? const_cast<KIVBaseUnknown*>(this) : m_component;
  }
  /// 1 when both pointers belong to one component; 0 for null.
  int IsEqual(const KIVBaseUnknown* other) const { return other && other->GetImpl() == GetImpl(); }
  /// 1 for a null object: one that is removed, or whose document is unloaded. Calling it stays
  /// safe. An extension answers what its component does.
  virtual int IsNull() const;

  // Type

  /// The type: for a component its late type or, when it has none, its class; for an extension its
  /// class.
  KIVMetaClass* GetMetaObject() const;
  /// The name of GetMetaObject().
  const char* IsA() const;
  /// Whether `name` is that of the class, of one of its base classes, of the late type or of one of
  /// its super types. An extension also answers for its component.
  int IsAKindOf(const char* name) const;
  int IsAKindOf(const KIVMetaClass* type) const;

  // State

  /// Tells the existing data extensions of a component that its KIVComponentState has changed,
  /// oldest first, and returns the first failure. Overrides clean up, then call the base.
  virtual HRESULT ChangeComponentState(int from, int to, const void* context);
  /// Whether a data extension has been made for the component.
  bool HasDataExtension() const { return GetImpl()->m_extensions != nullptr; }
  /// Whether the component has a callback manager, or has itself subscribed to something.
  bool HasCallbacks() const { return GetImpl()->m_hasManager || GetImpl()->m_hasSubscribed; }

 protected:
  /// Gives a component a late type at run time; null takes it away. The extensions of the late type
  /// and of its super types answer first, then what is tied to or extends the component's class.
  void SetLateType(const KIVMetaClass* lateType);
  /// Gives a component the late type of that name. An unknown name becomes a late type without a
  /// super type.
  void SetLateType(const char* lateType);

  /// Called on a component when its last reference has been given back. When a class returns true,
  /// the component stays in memory with its extensions, and the class may hand out references to it
  /// again. Each time the last of these is given back, this is called again.
  virtual bool SurvivesLastRelease() { return false; }

 private:
  template <class I>
  friend class KIV_var;
  friend struct kiv_detail::ClassAccess;
  friend class kiv_detail::Components;
  friend class kiv_detail::Subscriptions;

  enum class Role : std::uint8_t { Component, DataExtension, CodeExtension, Adapter };

  using KIVThisClass = KIVBaseUnknown;
  static KIVMetaClass& KIVStaticClass();
  virtual KIVMetaClass& KIVDynamicClass() const;

  /// The object that counts the references. For a data extension this is its component. A code
  /// extension or an adapter, made for one request, counts its own, and holds one reference on the
  /// component or object behind it.
  KIVBaseUnknown* Counted() const {
    return m_role == Role::DataExtension ? m_component : const_cast<KIVBaseUnknown*>(this);
  }
  unsigned long DropReference() {
    if (--m_references != 0) return m_references;
    EndOfReferences();
    return 0;
  }
  void EndOfReferences();
  KIVBaseUnknown* GetExtension() const;
  kiv_detail::Found Query(const KIVMetaClass& interface) const;
  kiv_detail::Found QueryExisting(const KIVMetaClass& interface) const;
  kiv_detail::Found QueryClass(kiv_detail::CastFunction cast) const;

  union {
    kiv_detail::ExtensionSlot* m_extensions = nullptr;  // In a component; oldest first.
    KIVBaseUnknown* m_component;                        // In all other objects.
  };
  std::uint32_t m_references = 1;
  union {
    std::uint16_t m_lateType = 0;  // In a component: its late type; 0: none.
    std::uint16_t m_blockSize;     // In other objects: the size of their memory.
  };
  Role m_role = Role::Component;
  bool m_hasManager : 1 = false;
  bool m_hasSubscribed : 1 = false;
  bool m_takesNoExtensions : 1 = false;
};

using IUnknown = KIVBaseUnknown;
inline constexpr IID IID_IUnknown = kiv_detail::MakeIID("IUnknown", "");
inline constexpr IID IID_KIVBaseUnknown = kiv_detail::MakeIID("KIVBaseUnknown", "");
inline constexpr IID CLSID_KIVBaseUnknown = IID_KIVBaseUnknown;

/// The empty handle.
inline constexpr std::nullptr_t NULL_var = nullptr;

/// A handle: owns one reference on a component, seen through the interface or class I.
///
/// Making one from a pointer or handle of another type is a query, and leaves it empty when the
/// component does not answer. No query is made when that pointer or handle is of type I already, or
/// of an interface derived from I. A KIVBaseUnknown_var holds the component itself. A handle of a
/// class holds the object given, its component or an existing data extension, whichever is of that
/// class.
///
/// Handles compare, order and hash by component. I may be incomplete, except where the handle is
/// filled from a pointer, by a query or through Out.
template <class I>
class KIV_var {
  // Whether a J converts to an I without a query. Asks kIsInterface only where it must: a compiler
  // keeps the answer for a type that is only declared so far, also when the definition follows.
  template <class J>
  static constexpr bool NeedsNoQuery() {
    if constexpr (std::is_same_v<J, I> || !std::is_convertible_v<J*, I*>) {
      return std::is_same_v<J, I>;
    } else {
      return kiv_detail::kIsInterface<J> || !kiv_detail::kIsInterface<I>;
    }
  }

 public:
  constexpr KIV_var() noexcept = default;
  constexpr KIV_var(std::nullptr_t) noexcept {}

  /// When the query finds nothing, but the object's class derives from I (without a KIV_TIE), the
  /// handle holds the object itself.
  template <class J, std::enable_if_t<std::is_class_v<J>, int> = 0>
  KIV_DETAIL_OWN KIV_var(const J* object) {
    if (!object) return;
    J* const source = const_cast<J*>(object);
    if constexpr (std::is_same_v<I, KIVBaseUnknown>) {
      Hold(static_cast<KIVBaseUnknown*>(source)->GetImpl());
    } else if constexpr (NeedsNoQuery<J>()) {
      Hold(source);
    } else {
      Ask(source);
      if constexpr (std::is_convertible_v<J*, I*>) {
        if (!m_pointer) Hold(source);
      }
    }
  }

  // `isUpcast` is a parameter because it depends on whether the source file knows J.
  template <class J, bool isUpcast = NeedsNoQuery<J>()>
  KIV_DETAIL_OWN KIV_var(const KIV_var<J>& other) {
    if (!other.m_pointer) return;
    if constexpr (std::is_same_v<I, KIVBaseUnknown>) {
      Hold(other.GetComponent());
    } else if constexpr (isUpcast) {
      Hold(other.m_pointer);
    } else {
      Ask(other.Counted());
    }
  }

  KIV_var(const KIV_var& other) noexcept : m_pointer(other.m_pointer), m_counted(other.Counted()) {
    if (m_counted) ++m_counted->m_references;
  }
  KIV_var(KIV_var&& other) noexcept : m_pointer(other.m_pointer), m_counted(other.m_counted) {
    other.m_pointer = nullptr;
    other.m_counted = nullptr;
  }
  KIV_var& operator=(KIV_var other) noexcept {
    std::swap(m_pointer, other.m_pointer);
    std::swap(m_counted, other.m_counted);
    return *this;
  }
  ~KIV_var() {
    if (m_pointer) Counted()->DropReference();
  }

  /// Takes over the caller's reference: the result of `new`, or of an operation that returns one.
  static KIV_var Adopt(I* pointer) {
    KIV_var handle;
    handle.m_pointer = pointer;
    if (pointer) handle.m_counted = CountedOf(pointer);
    return handle;
  }

  /// A query that makes no data extension: the handle is empty when the extension that would answer
  /// does not exist yet.
  KIV_DETAIL_OWN static KIV_var Existing(const KIVBaseUnknown* object) {
    KIV_var handle;
    if (object) handle.Take(object->QueryExisting(kiv_detail::InterfaceMeta<I>()));
    return handle;
  }

  /// For an out argument (`I*&`; write `&handle.Out()` for `I**`): empties the handle, which then
  /// owns the reference that the call writes.
  I*& Out() {
    *this = nullptr;
    static constexpr WayToCount way = CountedOf;
    m_counted = reinterpret_cast<KIVBaseUnknown*>(std::uintptr_t(&way) | 1);
    return m_pointer;
  }
  /// Does what Out does, for a `void**` argument that goes with the identifier of I.
  void** OutVoid() { return reinterpret_cast<void**>(&Out()); }

  /// Empties the handle and hands its reference to the caller.
  [[nodiscard]] I* Detach() noexcept {
    m_counted = nullptr;
    return std::exchange(m_pointer, nullptr);
  }

  /// The interface. Using an empty handle throws a KIVThrownError that carries a
  /// KIVNullHandleError.
  I* operator->() const {
    if (!m_pointer) kiv_detail::ThrowNullHandle();
    return m_pointer;
  }
  /// The plain pointer: borrowed, and valid while this handle holds it.
  operator I*() const noexcept { return m_pointer; }
  I* Get() const noexcept { return m_pointer; }
  /// The component itself, whichever of its interfaces the handle holds; null for an empty handle.
  KIVBaseUnknown* GetComponent() const noexcept {
    return m_pointer ? Counted()->GetImpl() : nullptr;
  }

  bool operator==(std::nullptr_t) const noexcept { return !m_pointer; }
  template <class J>
  bool operator==(const KIV_var<J>& other) const noexcept {
    return GetComponent() == other.GetComponent();
  }
  template <class J>
  bool operator==(J* other) const noexcept {
    const KIVBaseUnknown* const object = other;
    return GetComponent() == (object ? object->GetImpl() : nullptr);
  }
  /// Orders handles by address: good for sets, not for an order that anybody sees.
  bool operator<(const KIV_var& other) const noexcept {
    return std::uintptr_t(GetComponent()) < std::uintptr_t(other.GetComponent());
  }

 private:
  template <class J>
  friend class KIV_var;

  using WayToCount = KIVBaseUnknown* (*)(I*);

  static KIVBaseUnknown* CountedOf(I* pointer) {
    return static_cast<KIVBaseUnknown*>(pointer)->Counted();
  }
  KIVBaseUnknown* Counted() const {
    const auto counted = std::uintptr_t(m_counted);
    if (!(counted & 1)) return m_counted;
    return m_pointer ? (*reinterpret_cast<const WayToCount*>(counted - 1))(m_pointer) : nullptr;
  }
  void Hold(I* pointer) {
    m_pointer = pointer;
    m_counted = CountedOf(pointer);
    ++m_counted->m_references;
  }
  void Take(kiv_detail::Found found) {
    m_pointer = static_cast<I*>(found.pointer);
    m_counted = found.counted;
  }
  KIV_DETAIL_OWN void Ask(const KIVBaseUnknown* object) {
    static_assert(sizeof(I) > 0, "include the header of the interface that is asked for");
    if constexpr (kiv_detail::kIsInterface<I>) {
      Take(object->Query(kiv_detail::InterfaceMeta<I>()));
    } else {
      Take(
          object->QueryClass([](KIVBaseUnknown* part) -> void* { return dynamic_cast<I*>(part); }));
    }
  }

  // `m_counted` is the object that counts the references to `m_pointer`. Only a source that knows
  // the definition of I can find it from the pointer, so the handle keeps it. A call that fills
  // Out() writes `m_pointer` alone. For that case Out() stores in `m_counted` the address of a
  // function pointer that finds the object, and marks it by the lowest bit. The address travels
  // with the handle, because a program with hidden symbols does not share its statics with the
  // library.
  I* m_pointer = nullptr;
  KIVBaseUnknown* m_counted = nullptr;
};

template <class I>
struct std::hash<KIV_var<I>> {
  std::size_t operator()(const KIV_var<I>& handle) const noexcept {
    return reinterpret_cast<std::size_t>(handle.GetComponent());
  }
};

/// Makes an object, in a handle that holds its only reference.
template <class C, class... Arguments>
KIV_var<C> KIVNew(Arguments&&... arguments) {
  return KIV_var<C>::Adopt(new C(std::forward<Arguments>(arguments)...));
}

KIV_DECLARE(KIVBaseUnknown)
using KIVListPtrIUnknown = KIVListPtr<IUnknown>;
