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
  /// The names of the packages, in a new list, in order of declaration.
  virtual KIVListValKIVUnicodeString* ListPackages() = 0;
  /// Declares a package, and those that it needs. One that is declared already stays as it is.
  virtual void DeclarePackage(const KIVUnicodeString& name,
                              const KIVListValKIVUnicodeString& needed) = 0;
  /// Makes a type; the attributes are copied. Super type and attributes may be missing. The result
  /// is empty when the name is empty or taken.
  virtual KIVICkeType_var CreateType(const KIVUnicodeString& name, const KIVUnicodeString& nlsName,
                                     const KIVIType_var& superType,
                                     const KIVListValKIVAttributeInfos* attributes) = 0;
  /// Finds a type by name, and gives it with a reference. An empty package name means any package.
  /// E_FAIL and null when there is none.
  virtual HRESULT FindType(const KIVUnicodeString& name, const KIVUnicodeString& package,
                           KIVIType*& type) = 0;
  /// The function or event of that name in the package; of several, the one added last. Empty when
  /// there is none.
  virtual KIVICkeSignature_var FindSignature(const KIVUnicodeString& name,
                                             const KIVUnicodeString& package) = 0;
  /// These two add a type or a signature to a package, which is declared when it is missing.
  /// E_INVALIDARG for an empty handle.
  virtual HRESULT AddTypeToPackage(const KIVIType_var& type, const KIVUnicodeString& package) = 0;
  virtual HRESULT AddSignatureToPackage(const KIVICkeSignature_var& signature,
                                        const KIVUnicodeString& package) = 0;
  /// A new list of the types and signatures in the order added; null for an unknown package.
  virtual KIVListValKIVBaseUnknown_var* ListPackageMembers(const KIVUnicodeString& package) = 0;
};

class KIVGlobalFunctions {
 public:
  /// The session's dictionary; never empty.
  static KIVITypeDictionary_var GetTypeDictionary();
};
