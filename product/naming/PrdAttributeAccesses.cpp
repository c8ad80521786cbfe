// Reads and writes the attributes of products for the knowledge engine. The description of each
// attribute names the class that is used.

#include "platform/knowledge/KIVIAttributeAccess.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/naming/KIVPrdParmServices.h"
#include "product/naming/PrdCreator.h"
#include "product/naming/PrdProperties.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

KIVIValue_var NewText(const KIVUnicodeString& name, const KIVUnicodeString& text) {
  return KIVParmDictionary::GetVolatileFactory()->CreateString(name, text);
}

KIVICkeParm_var FindUserProperty(const KIVIPrdProperties_var& product,
                                 const KIVUnicodeString& name) {
  KIVListValKIVBaseUnknown_var found;
  if (!product || FAILED(product->FilterPropertiesByName({name}, found, 1))) return nullptr;
  return found[1];
}

}  // namespace

/// Reads the text properties. Each value is a copy of the text.
class KIVPrdStepAttrAccess final : public KIVIAttributeAccess {
  KIV_CLASS(KIVPrdStepAttrAccess)

 public:
  KIVIValue_var GetAttributeValue(const KIVBaseUnknown_var& object,
                                  const KIVUnicodeString& name) override {
    const KIVIPrdProperties_var product(object);
    if (!product) return nullptr;

    KIVICkeParm_var bound;
    if (name == "PartNumber" && KIVPrdDevelFlags::PS_PassPNAsPersistent() &&
        SUCCEEDED(KIVPrdParmServices::GetPartNumberAsLiteral(KIVIProduct_var(object), bound))) {
      return bound;
    }
    KIVUnicodeString text;
    if (const auto* const property = PrdFindTextProperty(name)) (void)property->Read(product, text);
    return NewText(name, text);
  }

  /// Succeeds without a change, which makes the engine tell the listeners of the attribute. The
  /// setters of KIVIPrdProperties announce their changes in this way.
  HRESULT SetAttributeValue(const KIVBaseUnknown_var&, const KIVUnicodeString&,
                            const KIVIValue_var&) override {
    return S_OK;
  }
};

/// Reads whether a product was made or bought, as the text that the user sees.
class KIVPrdAttrSrcAccess final : public KIVIAttributeAccess {
  KIV_CLASS(KIVPrdAttrSrcAccess)

 public:
  KIVIValue_var GetAttributeValue(const KIVBaseUnknown_var& object,
                                  const KIVUnicodeString& name) override {
    const KIVIPrdProperties_var product(object);
    if (!product || name != "Source") return nullptr;
    return NewText(name, PrdSourceText(PrdSourceOf(product)));
  }

  HRESULT SetAttributeValue(const KIVBaseUnknown_var&, const KIVUnicodeString&,
                            const KIVIValue_var&) override {
    return E_NOTIMPL;
  }
};

/// Reads and writes the properties that the user has added. Each value is the stored parameter
/// itself.
class KIVPrdUserPropAccess final : public KIVIAttributeAccess {
  KIV_CLASS(KIVPrdUserPropAccess)

 public:
  KIVIValue_var GetAttributeValue(const KIVBaseUnknown_var& object,
                                  const KIVUnicodeString& name) override {
    return FindUserProperty(object, name);
  }

  /// E_FAIL when a relation drives the property, or its type cannot hold the value.
  HRESULT SetAttributeValue(const KIVBaseUnknown_var& object, const KIVUnicodeString& name,
                            const KIVIValue_var& value) override {
    const KIVICkeParm_var property = FindUserProperty(object, name);
    const KIVICkeParm_var given(value);
    if (!property || !given || !given->Value() || property->Driver()) return E_FAIL;
    return property->Valuate(given->Value());
  }
};

class KIVPrdStepAccessFactory final : public PrdCreator<KIVPrdStepAttrAccess> {
  KIV_CLASS(KIVPrdStepAccessFactory)
};

class KIVPrdAccessSrcFactory final : public PrdCreator<KIVPrdAttrSrcAccess> {
  KIV_CLASS(KIVPrdAccessSrcFactory)
};

class KIVPrdUserPropAccFactory final : public PrdCreator<KIVPrdUserPropAccess> {
  KIV_CLASS(KIVPrdUserPropAccFactory)
};

KIV_DEFINE_CLASS(KIVPrdStepAttrAccess, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIAttributeAccess, KIVPrdStepAttrAccess)
KIV_DEFINE_CLASS(KIVPrdStepAccessFactory, KIVBaseUnknown, KIVCodeExtension, "KIVPrdStepAttrAccess")
KIV_TIE(KIVICreateInstance, KIVPrdStepAccessFactory)

KIV_DEFINE_CLASS(KIVPrdAttrSrcAccess, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIAttributeAccess, KIVPrdAttrSrcAccess)
KIV_DEFINE_CLASS(KIVPrdAccessSrcFactory, KIVBaseUnknown, KIVCodeExtension, "KIVPrdAttrSrcAccess")
KIV_TIE(KIVICreateInstance, KIVPrdAccessSrcFactory)

KIV_DEFINE_CLASS(KIVPrdUserPropAccess, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIAttributeAccess, KIVPrdUserPropAccess)
KIV_DEFINE_CLASS(KIVPrdUserPropAccFactory, KIVBaseUnknown, KIVCodeExtension, "KIVPrdUserPropAccess")
KIV_TIE(KIVICreateInstance, KIVPrdUserPropAccFactory)
