/*
 * Hands out the start-ups of the product model, with one method for each start-up name. All of
 * them go through FindStartUp, which opens the catalog first while the attribute keys are still
 * empty, so callers need no particular order of calls. The methods differ only in how the result
 * travels: as a smart pointer, or as a raw pointer in an output argument.
 */
#include "product/interfaces/KIVIAsmStartUpsFactory.h"

#include "platform/feature/KIVICatalogManager.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdStartUpNames.h"
#include "product/model/PrdStartUps.h"

class KIVAsmStartUpsFactory final : public KIVIAsmStartUpsFactory {
  KIV_CLASS(KIVAsmStartUpsFactory)

 public:
  HRESULT GetProductStartUp(KIVISpecObject_var& startUp) override {
    // The S_OK below does not depend on the search, so a caller has to test `startUp` itself.
    startUp = FindStartUp<PRODUCT>();
    return S_OK;
  }

  KIVISpecObject_var GetAsmProductStartUp() override { return FindStartUp<ASMPRODUCT>(); }
  KIVISpecObject_var GetDisciplineStartUp() override { return FindStartUp<ASMDISCIPLINE>(); }
  KIVISpecObject_var GetGeometryStartUp() override { return FindStartUp<ASMGEOMETRY>(); }
  KIVISpecObject_var GetConnectionStartUp() override { return FindStartUp<CONNECTION>(); }
  KIVISpecObject_var GetConnectorStartUp() override { return FindStartUp<CONNECTOR>(); }
  KIVISpecObject_var GetConnectorsFamilyStartUp() override {
    return FindStartUp<CONNECTORSFAMILY>();
  }
  KIVISpecObject_var GetBagRepStartUp() override { return FindStartUp<PRDBAGREP>(); }
  KIVISpecObject_var GetRepStartUp() override { return FindStartUp<PRDREP>(); }
  KIVISpecObject_var GetPublicationStartUp() override { return FindStartUp<PUBLICATIONTYPE>(); }

  HRESULT GetCtxInputStartUp(KIVISpecObject*& startUp) override {
    // Detach keeps the temporary smart pointer from releasing the object at the end of the
    // statement. The caller receives that reference and has to release it.
    startUp = FindStartUp<PRDCTXINPUT>().Detach();
    return S_OK;
  }

  HRESULT GetCtxRepositoryStartUp(KIVISpecObject*& startUp) override {
    startUp = FindStartUp<PRDCTXREPO>().Detach();
    return S_OK;
  }

  KIVISpecObject_var GetPrdConnectionStartUp() override { return FindStartUp<PRDCONNECTION>(); }
  KIVISpecObject_var GetCxManagerStartUp() override { return FindStartUp<PRDCXMANAGER>(); }
  KIVISpecObject_var GetLinkManagerStartUp() override { return FindStartUp<PRDLINKMANAGER>(); }
  KIVISpecObject_var GetPrdLinkStartUp() override { return FindStartUp<PRDLINK>(); }

 private:
  /// An application may ask for a start-up before any product container has started. It will need
  /// the attribute keys too, so the catalog is opened here.
  template <const KIVUnicodeString& name>
  KIVISpecObject_var FindStartUp() {
    // One key stands for the whole cache, since all keys are filled in one pass. Keys outlive the
    // last KIVPrdModelAccess::Release, while IsFilled turns false then and would open the catalog
    // once more.
    if (!kPrdKeys.ASMPRODUCT_Component) PrdOpenModelCatalog(this);
    return PrdStartUp<name>();
  }
};

KIV_DEFINE_CLASS(KIVAsmStartUpsFactory, KIVBaseUnknown, KIVCodeExtension, "KIVProdCont")
KIV_TIE(KIVIAsmStartUpsFactory, KIVAsmStartUpsFactory)
