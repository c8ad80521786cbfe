#include "product/model/PrdPresence.h"

#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/system/KIVEnvironment.h"
#include "product/interfaces/KIVIPrdActivation.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVPrdGhostServices.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPrdDevelFlags.h"
#include "product/model/PrdRoots.h"

namespace {

bool IsActive(const KIVIProduct_var& product) {
  if (!KIVPrdGhostServices::IsActiveInStructure(product)) return false;
  const KIVIPrdActivation_var activation(product);
  return activation && activation->IsActive();
}

}  // namespace

bool PrdIsOnlyVisualized(const KIVIProduct_var& product, KIVISpecObject* feature) {
  if (!KIVPrdNewVisuMode()) return false;
  if (IsNotLoadedBecauseOfNewVisuMode(feature)) return true;
  return KIVPrdDevelFlags::VirtualRep() && KIVIsEnvSetOnce("VisuModeKIVProduct") &&
         !product->GetReferenceProduct() && !KIVPrdIsABrokenProduct(product);
}

unsigned char KIVPrdRealPrivateServices::ConnectAndVisualizeAutorized(
    const KIVIProductInSession_var& product) {
  KIVIProduct_var through;
  return ConnectAndVisualizeAutorized(product, through);
}

unsigned char KIVPrdRealPrivateServices::ConnectAndVisualizeAutorized(
    const KIVIProductInSession_var& product, KIVIProduct_var& through) {
  if (!product || !IsActive(product)) return 0;
  through = product->GetReferenceProduct();
  if (through) return 1;

  const KIVISpecObject_var feature(product);
  if (KIVPrdNewVisuMode() && IsNotLoadedBecauseOfNewVisuMode(feature)) {
    through = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
    return 1;
  }
  if (FAILED(KIVSpecIsAStartUp(feature))) return 0;
  through = product;
  return 1;
}
