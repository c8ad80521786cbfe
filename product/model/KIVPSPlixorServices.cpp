/*
 * Keeps switches for the session and activates representations by the names found in a product's
 * main bag. The flags share one session state, and the load mode has another. Blocking of loads
 * takes two steps: SetYBTLoadMode(1) only prepares it, and the next ProhibitLoadInYBTMode creates
 * the scope object that does it. Setting another mode destroys that object.
 */
#include "product/model/KIVPSPlixorServices.h"

#include <optional>

#include "platform/document/KIVNoLoadScope.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/representation/KIVIProductRep.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIPrd3DVisuRepresentations.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdBags.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"
#include "product/settings/KIVPSPlixorServicesHWD.h"

namespace {

struct Switches {
  unsigned char multiRep = 0;
  unsigned char isSynchronizing = 0;
  int nonRecursiveHWD = 0;
};

Switches& State() { return KIVSessionState<Switches>(); }

constexpr int kWithoutLoading = 1;

struct LoadMode {
  int mode = 0;
  std::optional<KIVNoLoadScope> prohibition;
};

/// The names of the representations in the product's main bag.
KIVListValKIVUnicodeString RepresentationNamesOf(const KIVIProduct_var& product) {
  KIVListValKIVUnicodeString names;
  for (const KIVIPrdRepresentation_var representation : PrdRepsIn(PrdMainBagOf(product))) {
    if (representation) names.Append(representation->GetName());
  }
  return names;
}

/// The name to activate: "Default" for an empty name, which would ask for no representation at all.
KIVUnicodeString ForActivation(const KIVUnicodeString& name) {
  return name.IsEmpty() ? "Default" : name;
}

}  // namespace

unsigned char KIVPSPlixorServices::ActivateMultiReps(KIVIProduct_var product) {
  if (!State().multiRep) return 0;
  if (const KIVIPrd3DVisuRepresentations_var shown{product}) {
    // Each call passes 0 for deactivateOthers, so that activating one name leaves those activated
    // before it in place.
    for (const KIVUnicodeString& name : RepresentationNamesOf(product)) {
      (void)shown->ActivateRepLink(ForActivation(name), /*deactivateOthers=*/0);
    }
  }
  // The answer tells that the flag is on. It is 1 even when the product lacks the interface and
  // nothing was activated.
  return 1;
}

HRESULT KIVPSPlixorServices::ActivateMultiRepsOnCCP(KIVIProduct_var source,
                                                    KIVIProduct_var target) {
  const KIVIPrd3DVisuRepresentations_var shown(source);
  const KIVIProductRep_var bag(target);
  if (!shown || !bag) return S_OK;
  KIVListValKIVBaseUnknown_var active;
  (void)shown->ListActiveRepLinks(active);
  // Only names that both sides have are activated. With "A" and "B" active on the source and "B"
  // and "C" in the target's bag, "B" alone is activated. Names are compared as stored, before
  // ForActivation replaces an empty one.
  const KIVListValKIVUnicodeString offered = RepresentationNamesOf(target);
  for (const KIVIPrdRepresentation_var representation : active) {
    if (representation && offered.Locate(representation->GetName())) {
      (void)bag->SetActiveRep(ForActivation(representation->GetName()));
    }
  }
  return S_OK;
}

unsigned char KIVPSPlixorServices::IsValidProdPDMLog(KIVIProduct_var product) {
  if (!product || KIVPSCmdAvailabilityService::IsPlixoredConnected() != 1) return 1;
  const KIVIProduct_var father = product->GetFatherProduct();
  // A root has no father and counts. So does a component directly in a reference, but not one
  // whose father is itself an instance: that answers 0.
  return !father || father->IsReference() == S_OK;
}

void KIVPSPlixorServices::SetFlagForMultiRep(unsigned char on) { State().multiRep = on; }

unsigned char KIVPSPlixorServices::GetFlagForMultiRep() { return State().multiRep; }

void KIVPSPlixorServices::SetSynchroStatusForPDM(unsigned char on) { State().isSynchronizing = on; }

unsigned char KIVPSPlixorServices::GetSynchroStatusForPDM() { return State().isSynchronizing; }

int KIVPSPlixorServicesHWD::GetNonRecursiveHWDMode() { return State().nonRecursiveHWD; }

void KIVPSPlixorServicesHWD::SetNonRecursiveHWDMode(int mode) { State().nonRecursiveHWD = mode; }

void KIVPSPlixorServices::SetYBTLoadMode(int mode) {
  LoadMode& state = KIVSessionState<LoadMode>();
  state.mode = mode;
  // Destroying the scope ends the prohibition at once. Setting mode 1 again keeps a scope that
  // already exists.
  if (mode != kWithoutLoading) state.prohibition.reset();
}

int KIVPSPlixorServices::GetYBTLoadMode() { return KIVSessionState<LoadMode>().mode; }

void KIVPSPlixorServices::ProhibitLoadInYBTMode() {
  LoadMode& state = KIVSessionState<LoadMode>();
  // Later listings find the scope in place and leave it alone. A second emplace would destroy it
  // before building the new one.
  if (state.mode == kWithoutLoading && !state.prohibition) state.prohibition.emplace();
}
