#include "product/model/KIVPrdVirtualRepAssociation.h"

KIV_DEFINE_CLASS(KIVPrdVirtualRepAssociation, KIVBaseUnknown, KIVImplementation)

KIVPrdVirtualRepAssociation::KIVPrdVirtualRepAssociation(KIVIProduct_var product,
                                                         KIVIPrdRepresentation_var representation)
    : m_product(std::move(product)), m_representation(std::move(representation)) {}

KIVIProduct_var KIVPrdVirtualRepAssociation::GetProduct() { return m_product; }

KIVIPrdRepresentation_var KIVPrdVirtualRepAssociation::GetVirtualRep() { return m_representation; }
