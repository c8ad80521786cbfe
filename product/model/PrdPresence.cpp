/*
 * Sorts components by how much of them is in session, and loads references for commands that need
 * them. PrdPresenceOf makes the distinction, and PrdLoadedReferenceOf relies on it to give up on
 * broken components before it changes a work mode. PrdLoadAssembliesOf uses that function to walk
 * down through assemblies, and PrdLoadStructureOf then loads the parts that the walk left.
 * ConnectAndVisualizeAutorized answers whether an active product may be used, and through which
 * object.
 */
#include "product/model/PrdPresence.h"

#include <unordered_set>

#include "platform/document/KIVNoLoadScope.h"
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
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

bool IsActive(const KIVIProduct_var& product) {
  // Both tests must pass. A product that does not offer KIVIPrdActivation counts as inactive.
  if (!KIVPrdGhostServices::IsActiveInStructure(product)) return false;
  const KIVIPrdActivation_var activation(product);
  return activation && activation->IsActive();
}

}  // namespace

PrdPresence PrdPresenceOf(const KIVIProduct_var& component) {
  // Has to live until the return: KIVPrdIsABrokenProduct at the end follows the chain of
  // references, which could otherwise load one.
  const KIVNoLoadScope noLoad;
  if (!component || component->IsNull()) return PrdPresence::Broken;
  if (component->GetReferenceProduct()) return PrdPresence::Loaded;
  if (PrdIsOnlyVisualized(component, KIVISpecObject_var(component))) {
    return PrdPresence::PictureOnly;
  }
  return KIVPrdIsABrokenProduct(component) ? PrdPresence::Broken : PrdPresence::NotLoaded;
}

bool PrdHasAllShapes(KIVIProduct_var component) {
  const KIVNoLoadScope noLoad;
  if (!component || !component->GetReferenceProduct()) return false;
  KIVUnicodeString mode;  // stays empty when the product has no shape
  (void)KIVPrdWorkModeServices::CurrentWorkMode(mode, component);
  return mode != kPrdVisuMode;
}

KIVIProduct_var PrdLoadedReferenceOf(const KIVIProduct_var& component) {
  if (!component || component->IsNull()) return nullptr;
  if (KIVIProduct_var reference = component->GetReferenceProduct()) return reference;
  if (PrdPresenceOf(component) == PrdPresence::Broken) return nullptr;
  // The error of a failed change is released here, so failure shows only as an empty handle from
  // the second GetReferenceProduct.
  KIVPrdPrivateServices::ReleaseError(
      KIVPrdWorkModeServices::ChangeWorkMode(kPrdProdMode, component));
  return component->GetReferenceProduct();
}

std::vector<KIVIProduct_var> PrdLoadAssembliesOf(const KIVListValKIVBaseUnknown_var& products) {
  std::vector<KIVIProduct_var> parts;
  if (!KIVPrdNewVisuMode()) return parts;
  // Loads reference by reference. A few references can have a million occurrences, and making a
  // copy for each takes long.
  std::unordered_set<KIVIProduct_var> loaded;
  std::vector<KIVIProduct_var> waiting(products.begin(), products.end());
  while (!waiting.empty()) {
    const KIVIProduct_var product = std::move(waiting.back());
    waiting.pop_back();
    if (!product || product->IsNull()) continue;
    // The type is empty for a part that is already loaded, so such a part is not collected and
    // takes the path below.
    if (PrdTypeOfAbsentDocument(product) == "KIVPart") {
      parts.push_back(product);
      continue;
    }
    const KIVIProduct_var reference = PrdLoadedReferenceOf(product);
    // A second component of the same reference ends here. An assembly used 1000 times has its
    // components listed once, so the answer holds no entry for each occurrence.
    if (!reference || !loaded.insert(reference).second) continue;
    const std::vector<KIVIProduct_var> components = PrdListChildren(reference);
    // The stack is popped from the back, so components go in reversed: A, B is pushed as B, A, and
    // A comes out next.
    waiting.insert(waiting.end(), components.rbegin(), components.rend());
  }
  return parts;
}

void PrdLoadStructureOf(const KIVBaseUnknown_var& product) {
  for (const KIVIProduct_var& component : PrdLoadAssembliesOf({product})) {
    (void)PrdLoadedReferenceOf(component);
  }
}

bool PrdIsOnlyVisualized(const KIVIProduct_var& product, KIVISpecObject* feature) {
  if (!KIVPrdNewVisuMode()) return false;
  if (IsNotLoadedBecauseOfNewVisuMode(feature)) return true;
  // The second way to be picture-only needs both switches, and here `product` must not be empty.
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
  // From here on a refusal leaves `through` empty; the refusal above leaves the caller's value as
  // it was.
  through = product->GetReferenceProduct();
  if (through) return 1;

  const KIVISpecObject_var feature(product);
  if (KIVPrdNewVisuMode() && IsNotLoadedBecauseOfNewVisuMode(feature)) {
    through = KIVPrdPrivateServices::PrdGiveFirstInstance(product);
    return 1;
  }
  if (FAILED(KIVSpecIsAStartUp(feature))) return 0;
  // A start-up has no loaded reference here, so the product stands for itself.
  through = product;
  return 1;
}
