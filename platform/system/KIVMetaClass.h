#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// What is known at run time of a class, an interface or a late type. There is one for each name,
/// and it lives as long as the process: pointers to it may be kept and compared.
///
/// Who answers an interface on a component: the nearest late type, its own first, with a class that
/// is tied to the interface or to one derived from it. On one late type the most derived class
/// goes first, then the first by name; a refused condition passes on to the next. When one data
/// extension of a type derives from another, only the derived one is made, and answers for both.
class KIVMetaClass {
 public:
  KIVMetaClass(const KIVMetaClass&) = delete;
  KIVMetaClass& operator=(const KIVMetaClass&) = delete;

  /// Null for an unknown name.
  static KIVMetaClass* Find(const char* name);
  /// The interface with this identifier, or null.
  static KIVMetaClass* Find(const IID& iid);
  /// Of an interface or of a class with KIV_CLASS.
  template <class T>
  static KIVMetaClass* Of() {
    if constexpr (kiv_detail::kIsInterface<T>) {
      return &kiv_detail::InterfaceMeta<T>();
    } else {
      return &kiv_detail::ClassAccess::OwnMeta<T>();
    }
  }

  /// E_FAIL for an unknown name; `out` is then all zero, which matches nothing.
  static HRESULT GetInterfaceId(const char* interfaceName, IID& out);
  /// The late types and implementation classes that answer the interface, sorted by name.
  static KIVListValKIVString ListOfSupportedClass(const char* interfaceName);
  /// Makes a late type known, at any time. A null or empty super type leaves the one it has; so
  /// does one that would make the type its own ancestor.
  static KIVMetaClass* DeclareLateType(const char* lateType, const char* superType);

  const char* GetName() const { return m_name.c_str(); }
  KIVClassKind GetKind() const { return m_kind; }
  /// Whether this is `other` or has it among its base classes, base interfaces or super types.
  int IsAKindOf(const KIVMetaClass* other) const;
  /// Whether something is registered that answers the interface on this late type or class.
  /// Conditions are not asked; KIVBaseUnknown::Answers asks them.
  bool Answers(const KIVMetaClass* interface) const;
  /// Whether each object of this late type answers it: there is no need to ask every single one.
  bool AlwaysAnswers(const KIVMetaClass* interface) const;

 protected:
  explicit KIVMetaClass(std::string_view name) : m_name(name) {}
  ~KIVMetaClass() = default;

  const KIVString m_name;
  KIVClassKind m_kind = KIVLateTypeOnly;
};

/// Whether KIV_var<I>::Existing would find the interface on one of the objects. Cheap for many.
bool KIVAnyHasMade(const KIVListVal<KIVBaseUnknown_var>& objects, const KIVMetaClass& interface);

/// For callers that know an interface only at run time: the component, extension or adapter that
/// answers it on `object`, with a reference. Null when nobody does, and for a null object.
KIVBaseUnknown* KIVQueryAnswerer(const KIVBaseUnknown* object, const IID& iid);
