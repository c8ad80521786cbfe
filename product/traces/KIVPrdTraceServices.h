#pragma once

#include "platform/document/KIVBindParameters.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIDocId)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVISpecObject)
class KIVTime;

/// Converts values to short texts for traces and dumps. Never fails: a null or wrong argument gives
/// a text that says so.
class KIVPrdTraceServices {
 public:
  // Values

  static KIVUnicodeString StrConvertion(const KIVTime&);
  static KIVUnicodeString StrConvertion(KIVFlavorParam);
  static KIVUnicodeString StrConvertion(repMode);
  static KIVUnicodeString StrConvertion(workMode);
  static KIVUnicodeString StrConvertion(PrdShapeStatus);
  static KIVUnicodeString StrConvertion(unsigned char);
  static KIVUnicodeString StrConvertion(int);
  static KIVUnicodeString StrConvertion(unsigned int);
  static KIVUnicodeString StrConvertion(long long);
  static KIVUnicodeString StrConvertion(unsigned long long);
  static KIVUnicodeString StrConvertionAsHRESULT(long);
  static KIVUnicodeString StrConvertionAsPtrAdress(const void*);
  static KIVUnicodeString StrConvertionAsRefFlag(int);

  // Objects. A path runs from the root down, joined by backslashes.

  static KIVUnicodeString ProdAsInstanceName(const KIVIProduct_var&);
  static KIVUnicodeString PathAsProdInstanceName(const KIVIProduct_var&);
  static KIVUnicodeString SpecAsName(const KIVISpecObject_var&);
  static KIVUnicodeString PathAsSpecName(const KIVISpecObject_var&);
  static KIVUnicodeString SpecAsAlias(const KIVISpecObject_var&);
  static KIVUnicodeString PathAsSpecAlias(const KIVISpecObject_var&);
  static KIVUnicodeString PathAsSpecNameWithPrdContext(const KIVISpecObject_var&);
  static KIVUnicodeString SpecAsDocDisplayName(const KIVISpecObject_var&);
  static KIVUnicodeString DocIdAsDocDisplayName(const KIVIDocId_var&);
  static KIVUnicodeString DocAsDocDisplayName(KIVDocument*);
  static KIVUnicodeString LinkableAsDocDisplayName(const KIVILinkableObject_var&);
  static KIVUnicodeString NameServerAsDump(const KIVINameServer_var&);

  // Lists

  /// The path of each instance of the product's reference.
  static KIVListValKIVUnicodeString AllInstancesAsInstanceName(const KIVIProduct_var&);

  /// One text for each element, in order.
  static KIVListValKIVUnicodeString ListAsDocIdsDisplayName(const KIVListValKIVBaseUnknown_var&);
  static KIVListValKIVUnicodeString ListAsSpecsAlias(const KIVListValKIVBaseUnknown_var&);
  static KIVListValKIVUnicodeString ListAsSpecsAliasPath(const KIVListValKIVBaseUnknown_var&);
  static KIVListValKIVUnicodeString ListAsSpecsDocDisplayName(const KIVListValKIVBaseUnknown_var&);
  static KIVListValKIVUnicodeString ListAsSpecsAliasPath(const KIVListValKIVISpecObject_var&);
  static KIVListValKIVUnicodeString ListAsSpecsAliasPath(KIVSysSimpleHashTable&);

  /// Puts the prefix before each text; when numbered, also "[n]=".
  static KIVListValKIVUnicodeString Prefix(const KIVListValKIVUnicodeString& texts,
                                           const KIVUnicodeString& prefix, bool numbered);

  // Connectors

  /// These four functions append a description of the object's connectors or links to `text`.
  void DumpCtorAttribute(const KIVIProduct_var& product, KIVUnicodeString& text);
  void DumpCtorObject(KIVISpecObject* connector, KIVUnicodeString& text);
  void DumpCtorTechnoLinkAttr(KIVISpecObject* feature, KIVUnicodeString& text);
  void DumpPrdLinkTechnoLink(KIVISpecObject* feature, KIVUnicodeString& text);

  /// Replaces `text` by the connectors of a product and of its reference.
  void DumpSpecConnectors(KIVBaseUnknown* object, KIVUnicodeString& text);
};
