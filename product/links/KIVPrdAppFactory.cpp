/*
 * Gives applications one entry point for making a link, for finding the publication or connector
 * behind a pointed object, and for listing what points at an object. It keeps no state: the work
 * is done by the feature catalogue, the link services and the inverse links of the object.
 */
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "product/interfaces/KIVIPrdAppFactory.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/links/PrdLinkServices.h"
#include "product/model/PrdLists.h"
#include "product/naming/PrdCreator.h"

class KIVPrdAppFactory final : public KIVIPrdAppFactory {
  KIV_CLASS(KIVPrdAppFactory)

 public:
  HRESULT CreatePLMPrdLink(KIVIContainer* container, KIVISpecAttrAccess_var& link) override {
    if (!container) return E_INVALIDARG;
    link = KIVOsmSUHandler("PLMPRDLINK", "", "ProductModel.feat").Instanciate("", container);
    if (!link) return E_FAIL;
    // The attribute is optional: a link without it is still a success. Where it exists, it starts
    // at 0.
    KIVISpecAttrKey* const properties = link->GetAttrKey("_Properties");
    return properties ? link->SetInteger(properties, 0) : S_OK;
  }

  HRESULT GetPublicationOrConnector(KIVBaseUnknown* pointing, KIVILinkableObject* pointed,
                                    KIVBaseUnknown_var& target) override {
    return KIVPrsLinkServices::ReturnPublicationOrConnector(pointing, pointed, target);
  }

  HRESULT ListInverseLinks(const KIVBaseUnknown_var& object,
                           KIVListValKIVBaseUnknown_var& pointing) override {
    const KIVIPrdInverseLink_var links(object);
    // An object that does not answer KIVIPrdInverseLink is treated like one without inverse links,
    // and the result is S_OK in both cases.
    pointing = TakeList(links ? links->GetInverseLinks() : nullptr);
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVPrdAppFactory, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIPrdAppFactory, KIVPrdAppFactory)

/// Lets applications make the factory by its name.
class KIVPrdAppFactoryMaker final : public PrdCreator<KIVPrdAppFactory> {
  KIV_CLASS(KIVPrdAppFactoryMaker)
};

KIV_DEFINE_CLASS(KIVPrdAppFactoryMaker, KIVBaseUnknown, KIVCodeExtension, "KIVPrdAppFactory")
KIV_TIE(KIVICreateInstance, KIVPrdAppFactoryMaker)
