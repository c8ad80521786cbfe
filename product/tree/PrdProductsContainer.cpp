// The node "Products".

#include "product/interfaces/KIVIPrdGhost.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/tree/PrdGroups.h"
#include "product/tree/PrdNodes.h"

KIV_DEFINE_CLASS(PrdProductsContainer, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVINavigateObject, PrdProductsContainer)
KIV_TIE(KIVINavigateObjectModify, PrdProductsContainer)

KIVListValKIVUnicodeString* PrdProductsContainer::GetIdentificators() {
  return PrdNewGroupText("Products");
}

// The components become children of this group, so the product lists the group in their place.
KIVListValKIVBaseUnknown_var* PrdProductsContainer::GetChildren() {
  return NewListOrNull(PrdAllComponentsOf(m_product, "KIVIProduct"));
}

// The behaviour of the group's graph node. It is bound by the name of the container class with
// "_node" added, so the two names have to change together.
class PrdProductsContainerNode final : public KIVNodeExtension {
  KIV_CLASS(PrdProductsContainerNode)

 public:
  void UpdateElem(KIVNavigInstance*) override {
    PrdClearActiveMark(this);
    // Otherwise an unlimited depth would go on through the products below.
    PrdStopEndlessExpansion(*this);
  }
};

KIV_DEFINE_CLASS(PrdProductsContainerNode, KIVNodeExtension, KIVDataExtension,
                 "PrdProductsContainer_node")
KIV_TIE(KIVINavigModify, PrdProductsContainerNode)
