#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// What is known at run time of a class, an interface or a late type. It lives as long as the
/// process: pointers to it may be kept and compared. Several classes or interfaces can share a
/// name.
///
/// Which class answers an interface on a component: one that is tied to the interface, or to one
/// derived from it. The classes of the component's late type are tried first, then those of its
/// super types, nearest first. On one late type the most derived class goes first, then the first
/// by name; when its condition refuses, the next is tried. When one data extension of a type
/// derives from another, only the derived one is made, and answers for both.
class KIVMetaClass {
 public:
  KIVMetaClass(const KIVMetaClass&) = delete;
  KIVMetaClass& operator=(const KIVMetaClass&) = delete;

  /// The class, interface or late type of that name, or null.
  static KIVMetaClass* Find(const char* name);
  /// The interface with this identifier, or null.
  static KIVMetaClass* Find(const IID& iid);
  /// The KIVMetaClass of an interface, or of a class with KIV_CLASS.
  template <class T>
  KIV_DETAIL_OWN static KIVMetaClass* Of() {
    if constexpr (kiv_detail::kIsInterface<T>) {
      return &kiv_detail::InterfaceMeta<T>();
    } else {
      return &kiv_detail::ClassAccess::OwnMeta<T>();
    }
  }

  /// Gives the identifier of an interface. E_FAIL for an unknown name; `out` is then all zero,
  /// which no interface has.
  static HRESULT GetInterfaceId(const char* interfaceName, IID& out);
  /// The late types and implementation classes that answer the interface, sorted by name.
  static KIVListValKIVString ListOfSupportedClass(const char* interfaceName);
  /// Makes a late type known; may be called at any time. When `superType` is null or empty, or
  /// would make the type its own ancestor, the type keeps the super type that it has.
  static KIVMetaClass* DeclareLateType(const char* lateType, const char* superType);

  const char* GetName() const { return m_name.c_str(); }
  KIVClassKind GetKind() const { return m_kind; }
  /// Whether this is `other` or has it among its base classes, base interfaces or super types.
  int IsAKindOf(const KIVMetaClass* other) const;
  /// Whether something is registered that answers the interface on this late type or class.
  /// A class that answers only under a condition (KIV_TIE_IF) counts, whether that holds or not;
  /// KIVBaseUnknown::Answers tests it.
  bool Answers(const KIVMetaClass* interface) const;
  /// Whether every object of this late type answers the interface, so that there is no need to ask
  /// each.
  bool AlwaysAnswers(const KIVMetaClass* interface) const;

 protected:
  explicit KIVMetaClass(std::string_view name) : m_name(name) {}
  ~KIVMetaClass() = default;

  const KIVString m_name;
  KIVClassKind m_kind = KIVLateTypeOnly;
};

/// Whether KIV_var<I>::Existing would find the interface on at least one of the objects. Fast for
/// many objects.
bool KIVAnyHasMade(const KIVListVal<KIVBaseUnknown_var>& objects, const KIVMetaClass& interface);

/// For callers that know an interface only at run time: the component, extension or adapter that
/// answers it on `object`, with a reference. Null when nobody does, and for a null object.
KIVBaseUnknown* KIVQueryAnswerer(const KIVBaseUnknown* object, const IID& iid);
