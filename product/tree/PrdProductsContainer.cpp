// The node "Products".

#include "product/model/KIVPrdModelAccess.h"
#include "product/tree/PrdGroups.h"
#include "product/tree/PrdNodes.h"

KIV_DEFINE_CLASS(PrdProductsContainer, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateObject, PrdProductsContainer)
KIV_TIE(KIVINavigateObjectModify, PrdProductsContainer)

KIVListValKIVUnicodeString* PrdProductsContainer::GetIdentificators() {
  return PrdNewGroupText("Products");
}

KIVListValKIVBaseUnknown_var* PrdProductsContainer::GetChildren() {
  if (!m_product) return nullptr;
  return m_product->ListValues(kPrdKeys.ASMPRODUCT_Component, "KIVIProduct");
}

class PrdProductsContainerNode final : public KIVNodeExtension {
  KIV_CLASS(PrdProductsContainerNode)

 public:
  void UpdateElem(KIVNavigInstance*) override {
    PrdClearActiveMark(this);
    PrdStopEndlessExpansion(*this);
  }
};

KIV_DEFINE_CLASS(PrdProductsContainerNode, KIVNodeExtension, KIVDataExtension,
                 "PrdProductsContainer_node")
KIV_TIE(KIVINavigModify, PrdProductsContainerNode)
