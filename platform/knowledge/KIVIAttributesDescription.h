#pragma once

#include "platform/knowledge/KIVIType.h"

/// Describes one attribute of a knowledge type or instance.
class KIVAttributeInfos {
 public:
  KIVAttributeInfos() = default;
  /// `type` may be empty. Of the three flags only `dynamic` is kept: 1 for a user property, 0 for a
  /// static attribute. `access` is the late type of the attribute's `KIVIAttributeAccess`.
  KIVAttributeInfos(const KIVIType_var& type, const KIVUnicodeString& name,
                    const KIVUnicodeString& nlsName, int dynamic, int, int,
                    const KIVUnicodeString& access)
      : m_type(type), m_name(name), m_nlsName(nlsName), m_access(access), m_dynamic(dynamic != 0) {}

  KIVIType_var Type() const { return m_type; }
  const KIVUnicodeString& Name() const { return m_name; }
  const KIVUnicodeString& NLSName() const { return m_nlsName; }
  const KIVUnicodeString& Access() const { return m_access; }
  bool IsDynamic() const { return m_dynamic; }

  bool operator==(const KIVAttributeInfos&) const = default;

 private:
  KIVIType_var m_type;
  KIVUnicodeString m_name, m_nlsName, m_access;
  bool m_dynamic = false;
};
using KIVListValKIVAttributeInfos = KIVListVal<KIVAttributeInfos>;

/// The attributes of a type or an instance.
KIV_INTERFACE(KIVIAttributesDescription, "")
class KIVIAttributesDescription : public virtual KIVBaseUnknown {
 public:
  /// Appends the attributes in order. With `inherited` 0, a type leaves out those of its super
  /// types. E_POINTER for null.
  virtual HRESULT List(KIVListValKIVAttributeInfos* attributes,
                       unsigned char inherited = 1) const = 0;
  /// Gives a copy of the first attribute with that name in `List`, which the caller deletes; E_FAIL
  /// and null when there is none.
  virtual HRESULT FindByName(const KIVUnicodeString& name, KIVAttributeInfos*& copy) const;
  virtual HRESULT FindByNLSName(const KIVUnicodeString& name, KIVAttributeInfos*& copy) const;
};
