#pragma once

#include "platform/knowledge/KIVIAttributesDescription.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVICkeType)
KIV_DECLARE(KIVIType)
KIV_DECLARE(KIVPrdNlsTypeLibrary)

/// Declares the types, functions and events of products to the knowledge engine.
class KIVPrdNlsTypeLibrary : public KIVIAddTypeLibrary {
  KIV_CLASS(KIVPrdNlsTypeLibrary)

 public:
  static const KIVUnicodeString PrdTypeName;
  static const KIVUnicodeString PartTypeName;
  static const KIVUnicodeString AssemblyTypeName;
  static const KIVUnicodeString SrcBasicTypeName;
  static const KIVUnicodeString PrdPackageName;
  static const KIVUnicodeString PrdFunctionsPackageName;
  static const KIVUnicodeString PrdBasicPackageName;

  /// The name that the user sees for a property.
  static KIVUnicodeString GiveNlsName(const KIVUnicodeString& name);

  /// The attributes that every product has, as a new list.
  static KIVListValKIVAttributeInfos* GiveProductStaticAttributes(
      const KIVICkeType_var& sourceType);

  /// The knowledge type "Product", which the caller releases. Null until the library is loaded.
  static KIVIType* GiveProductType();

  /// Declares the types, functions and events of products to the knowledge engine. The first
  /// product document of a session calls it.
  void Add() override;
};
