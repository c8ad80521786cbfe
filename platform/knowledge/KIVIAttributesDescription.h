#pragma once

#include "platform/knowledge/KIVIType.h"

/// Describes one attribute of a knowledge type or instance.
class KIVAttributeInfos {
 public:
  KIVAttributeInfos() = default;
  /// The type may be empty. The three flags tell a static attribute (0, 0, 1) from a user property
  /// (1, 0, 1); only the first is kept. `access` is the late type of its `KIVIAttributeAccess`.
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
  /// Appends them in order; with `inherited` 0 a type leaves out those of its super types.
  /// E_POINTER for null.
  virtual HRESULT List(KIVListValKIVAttributeInfos* attributes,
                       unsigned char inherited = 1) const = 0;
  /// A new copy of the first one of that name, deleted by the caller; E_FAIL and null when unknown.
  virtual HRESULT FindByName(const KIVUnicodeString& name, KIVAttributeInfos*& copy) const = 0;
  virtual HRESULT FindByNLSName(const KIVUnicodeString& name, KIVAttributeInfos*& copy) const = 0;
};
