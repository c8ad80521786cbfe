/*
 * Pairs two handles that are set once, in the constructor, and handed out by the getters.
 */
#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIPrdRepresentation)

KIV_DECLARE(KIVPrdVirtualRepAssociation)

/// A product together with its virtual representation.
class KIVPrdVirtualRepAssociation : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVPrdVirtualRepAssociation)

 public:
  // Both handles are taken by value and moved into the members, and neither is checked, so a
  // getter can return an empty handle.
  KIVPrdVirtualRepAssociation(KIVIProduct_var product, KIVIPrdRepresentation_var representation)
      : m_product(std::move(product)), m_representation(std::move(representation)) {}
  KIVIProduct_var GetProduct() { return m_product; }
  KIVIPrdRepresentation_var GetVirtualRep() { return m_representation; }

 private:
  // Being const, the handles can't be exchanged later, and the class can't be assigned.
  const KIVIProduct_var m_product;
  const KIVIPrdRepresentation_var m_representation;
};
