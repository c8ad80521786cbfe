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
      : type_(type), name_(name), nlsName_(nlsName), access_(access), dynamic_(dynamic != 0) {}

  KIVIType_var Type() const { return type_; }
  const KIVUnicodeString& Name() const { return name_; }
  const KIVUnicodeString& NLSName() const { return nlsName_; }
  const KIVUnicodeString& Access() const { return access_; }
  bool IsDynamic() const { return dynamic_; }

  bool operator==(const KIVAttributeInfos&) const = default;

 private:
  KIVIType_var type_;
  KIVUnicodeString name_, nlsName_, access_;
  bool dynamic_ = false;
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
