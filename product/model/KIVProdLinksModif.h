#pragma once

#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVDocument)

/// Undo record of a product link between two documents that was added or removed. Keeps the pointed
/// document loaded as long as it lives.
class KIVProdLinksModif : public KIVSpecModification {
  KIV_CLASS(KIVProdLinksModif)

 public:
  KIVProdLinksModif(KIVDocument* holding, KIVDocument* pointed, unsigned char added);
};
