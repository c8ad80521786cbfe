#include "product/model/KIVPrdPartInstanceTSAssociation.h"

#include "product/interfaces/KIVIProduct.h"

KIV_DEFINE_CLASS(KIVPrdPartInstanceTSAssociation, KIVBaseUnknown, KIVImplementation)

KIVPrdPartInstanceTSAssociation::KIVPrdPartInstanceTSAssociation(KIVIProduct* instance,
                                                                 const KIVTime& stamp)
    : m_instance(instance), m_stamp(stamp) {}
