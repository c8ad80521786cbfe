#include "product/model/PrdPresence.h"

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/system/KIVEnvironment.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdDevelFlags.h"
#include "product/model/PrdRoots.h"

bool PrdIsOnlyVisualized(const KIVIProduct_var& product, KIVISpecObject* feature) {
  if (!KIVPrdNewVisuMode()) return false;
  if (IsNotLoadedBecauseOfNewVisuMode(feature)) return true;
  return KIVPrdDevelFlags::VirtualRep() && KIVIsEnvSetOnce("VisuModeKIVProduct") &&
         !product->GetReferenceProduct() && !KIVPrdIsABrokenProduct(product);
}
