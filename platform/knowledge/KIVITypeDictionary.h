#pragma once

#include "platform/knowledge/KIVIAttributesDescription.h"
#include "platform/knowledge/KIVIType.h"

KIV_DECLARE(KIVICkeSignature)

/// The types, functions and events of the session, grouped in packages. From the start it holds
/// "String", "Boolean", "Integer", "Real", "Object", "Enumere" and the dimensions "Length", "Angle"
/// and "Mass", in the package "Basic". Nothing of it is stored.
KIV_INTERFACE(KIVITypeDictionary, "")
class KIVITypeDictionary : public virtual KIVBaseUnknown {
 public:
  /// A new list, in order of declaration.
  virtual KIVListValKIVUnicodeString* ListPackages() = 0;
  /// Declares the package, and those that it needs; a known one stays as it is.
  virtual void DeclarePackage(const KIVUnicodeString& name,
                              const KIVListValKIVUnicodeString& needed) = 0;
  /// Copies the attributes. Super type and attributes may be missing. Empty when the name is empty
  /// or taken.
  virtual KIVICkeType_var CreateType(const KIVUnicodeString& name, const KIVUnicodeString& nlsName,
                                     const KIVIType_var& superType,
                                     const KIVListValKIVAttributeInfos* attributes) = 0;
  /// With a reference; an empty package name means any. E_FAIL and null when it is unknown.
  virtual HRESULT FindType(const KIVUnicodeString& name, const KIVUnicodeString& package,
                           KIVIType*& type) = 0;
  /// Of several with that name in the package, the one added last; empty when there is none.
  virtual KIVICkeSignature_var FindSignature(const KIVUnicodeString& name,
                                             const KIVUnicodeString& package) = 0;
  /// These two declare a missing package. E_INVALIDARG for an empty handle.
  virtual HRESULT AddTypeToPackage(const KIVIType_var& type, const KIVUnicodeString& package) = 0;
  virtual HRESULT AddSignatureToPackage(const KIVICkeSignature_var& signature,
                                        const KIVUnicodeString& package) = 0;
  /// A new list of the types and signatures in the order added; null for an unknown package.
  virtual KIVListValKIVBaseUnknown_var* ListPackageMembers(const KIVUnicodeString& package) = 0;
};

class KIVGlobalFunctions {
 public:
  /// The session's; never empty.
  static KIVITypeDictionary_var GetTypeDictionary();
};
