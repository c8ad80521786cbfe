// A product as the target of links and as the holder of connectors.

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVLinkablePDMAdapter.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVITorvelSequence.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"

/// The identity that a data-management system has given to a product, for this session. Only
/// products that have one bear this extension.
class KIVPrdManagedIdentity final : public KIVITorvelSequence {
  KIV_CLASS(KIVPrdManagedIdentity)

 public:
  /// The identity of a product; empty unless all parts of it were set.
  static KIV_var<KIVPrdManagedIdentity> Of(const KIVBaseUnknown* product) {
    const KIV_var<KIVPrdManagedIdentity> identity = KIVITorvelSequence_var::Existing(product);
    return identity && identity->m_isSet ? identity : nullptr;
  }

  HRESULT SetIdentity(const _SEQUENCE_octet& identifier,
                      const _SEQUENCE_octet& additionalInfos) override {
    const bool takesIdentifier = m_identifier.length() == 0;
    const bool takesInfos = m_additionalInfos.length() == 0;
    if (takesIdentifier) m_identifier = identifier;
    if (takesInfos) m_additionalInfos = additionalInfos;
    if (takesIdentifier && takesInfos) m_isSet = true;
    return S_OK;
  }

  const _SEQUENCE_octet& Identifier() const { return m_identifier; }
  const _SEQUENCE_octet& AdditionalInfos() const { return m_additionalInfos; }

 private:
  _SEQUENCE_octet m_identifier, m_additionalInfos;
  bool m_isSet = false;
};

KIV_DEFINE_CLASS(KIVPrdManagedIdentity, KIVBaseUnknown, KIVDataExtension, "ASMPRODUCT", "PRODUCT")
KIV_TIE(KIVITorvelSequence, KIVPrdManagedIdentity)

/// Makes a product the target of links. They name it as they name any feature or, once data
/// management has given the product a KIVPrdManagedIdentity, by that identity.
class KIVAsmPartConnectableExt final : public KIVLinkablePDMAdapter, public KIVIConnectable {
  KIV_CLASS(KIVAsmPartConnectableExt)

 public:
  KIVINamingContext* GetNamingContext(const char* name) override {
    return Identity() ? nullptr : KIVLinkablePDMAdapter::GetNamingContext(name);
  }

  HRESULT GetIdentifier(_SEQUENCE_octet& identifier, unsigned char& foreign) override {
    const auto identity = Identity();
    if (!identity) return KIVLinkablePDMAdapter::GetIdentifier(identifier, foreign);
    identifier = identity->Identifier();
    foreign = 1;
    return S_OK;
  }

  _SEQUENCE_octet GetLocatorType() override {
    return Identity() ? KIVBytesOf("TORVLR4") : KIVLinkablePDMAdapter::GetLocatorType();
  }

  _SEQUENCE_octet GetAdditionalInfos() override {
    const auto identity = Identity();
    return identity ? identity->AdditionalInfos() : KIVLinkablePDMAdapter::GetAdditionalInfos();
  }

  /// Both base classes declare GetDocument. Its answer does not depend on an identity from data
  /// management.
  KIVDocument* GetDocument() override { return KIVLinkablePDMAdapter::GetDocument(); }

  KIVListValKIVBaseUnknown_var* ListConnectors(KIVListValKIVUnicodeString* names) override {
    auto connectors = std::make_unique<KIVListValKIVBaseUnknown_var>();
    const KIVISpecAttrAccess_var attributes(this);
    for (const auto& connector : TakeList(attributes->ListValues(kPrdKeys.ASMPRODUCT_Connectors))) {
      if (!names || names->Locate(KIVISpecObject_var(connector)->GetName())) {
        connectors->Append(connector);
      }
    }
    return connectors.release();
  }

  int Reserved() override { return 0; }

 private:
  KIV_var<KIVPrdManagedIdentity> Identity() { return KIVPrdManagedIdentity::Of(this); }
};

KIV_DEFINE_CLASS(KIVAsmPartConnectableExt, KIVLinkablePDMAdapter, KIVCodeExtension, "ASMPRODUCT",
                 "PRODUCT")
KIV_TIE(KIVILinkableObject, KIVAsmPartConnectableExt)
KIV_TIE(KIVIConnectable, KIVAsmPartConnectableExt)
