#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIPrdRepresentation)

KIV_DECLARE(KIVPrdVirtualRepAssociation)

/// A product together with its virtual representation.
class KIVPrdVirtualRepAssociation : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdVirtualRepAssociation)

 public:
  KIVPrdVirtualRepAssociation(KIVIProduct_var product, KIVIPrdRepresentation_var representation);
  KIVIProduct_var GetProduct();
  KIVIPrdRepresentation_var GetVirtualRep();

 private:
  const KIVIProduct_var m_product;
  const KIVIPrdRepresentation_var m_representation;
};
