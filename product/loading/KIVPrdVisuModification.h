#pragma once

#include "product/events/KIVPrdModification.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVIPrdRepresentation;

KIV_DECLARE(KIVPrdVisuModification)

/// Undo record: a product was shown with another representation.
class KIVPrdVisuModification : public KIVPrdModification {
  KIV_CLASS(KIVPrdVisuModification)

 public:
  KIVPrdVisuModification();
  KIVPrdVisuModification(KIVIProduct* product, KIVIPrdRepresentation* before,
                         KIVIPrdRepresentation* after);
};
