#include "product/interfaces/KIVIPrdStartUpRetriever.h"

#include "product/model/PrdStartUpNames.h"
#include "product/model/PrdStartUps.h"

class KIVPrdStartUpRetriever final : public KIVIPrdStartUpRetriever {
  KIV_CLASS(KIVPrdStartUpRetriever)

 public:
  KIVISpecObject_var GetAsmProductStartUp() override { return PrdStartUp<ASMPRODUCT>(); }
  KIVISpecObject_var GetConnectionStartUp() override { return PrdStartUp<CONNECTION>(); }
  KIVISpecObject_var GetConnectorStartUp() override { return PrdStartUp<CONNECTOR>(); }
  KIVISpecObject_var GetConnectorsFamilyStartUp() override {
    return PrdStartUp<CONNECTORSFAMILY>();
  }
  KIVISpecObject_var GetDisciplineStartUp() override { return PrdStartUp<ASMDISCIPLINE>(); }
  KIVISpecObject_var GetGeometryStartUp() override { return PrdStartUp<ASMGEOMETRY>(); }
  KIVISpecObject_var GetBagRepStartUp() override { return PrdStartUp<PRDBAGREP>(); }
  KIVISpecObject_var GetRepStartUp() override { return PrdStartUp<PRDREP>(); }
  KIVISpecObject_var GetCtxInputStartUp() override { return PrdStartUp<PRDCTXINPUT>(); }
  KIVISpecObject_var GetInputStartUp() override { return PrdStartUp<KIVAsmDef_H_INPUT>(); }
  KIVISpecObject_var GetCtxRepositoryStartUp() override { return PrdStartUp<PRDCTXREPO>(); }
  KIVISpecObject_var GetPrdConnectionStartUp() override { return PrdStartUp<PRDCONNECTION>(); }
  KIVISpecObject_var GetPrdLinkStartUp() override { return PrdStartUp<PRDLINK>(); }
  KIVISpecObject_var GetCxLinkStartUp() override { return PrdStartUp<PRDCXLINK>(); }
  KIVISpecObject_var GetCxLinksStartUp() override { return PrdStartUp<PRDCXLINKS>(); }
};

KIV_DEFINE_CLASS(KIVPrdStartUpRetriever, KIVBaseUnknown, KIVCodeExtension, "KIVProdCont")
KIV_TIE(KIVIPrdStartUpRetriever, KIVPrdStartUpRetriever)
