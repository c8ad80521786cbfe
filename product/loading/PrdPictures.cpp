/*
 * Sorts the places of a part into those that still show its visualization file and those that have
 * to be handled one by one. PrdFindPlacesThatDiffer brings the singled-out set in KIVSpecCopies up
 * to date. PrdForEachPlaceToTell and PrdListShownPlaces then read only that set, or fall back to a
 * walk over the instances when PrdPlacesShowItsPicture answers false. The set must therefore be
 * current before they are called.
 */
#include "product/loading/PrdPictures.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocId.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/tree/KIVRedrawObject.h"
#include "platform/visualization/KIVDrawing.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVRep.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/interfaces/KIVProductExtCalls.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdWalks.h"

namespace {

/// The document of a part that the cache can draw; null for any other product.
KIVDocument* PartWithPicture(const KIVIProduct_var& reference) {
  KIVDocument* const part = KIVPrdNewVisuMode() ? PrdDocumentOf(reference) : nullptr;
  return part && part->IsAKindOf("KIVPart") ? part : nullptr;
}

// A place without KIVAsmPartUpdtCalls leaves hasInputs false, so only its tree node and its
// drawing decide.
bool Differs(const KIVIProduct_var& place, const KIVDocument* picture) {
  bool hasInputs = false;
  if (const auto inputs = KIVAsmPartUpdtCalls_var::Existing(place)) {
    inputs->GetFollowingItsRef(hasInputs);
  }
  return hasInputs || KIVRedrawObject::IsInTree(place.GetComponent()) ||
         !PrdShowsPicture(place, picture);
}

}  // namespace

bool PrdShowsPicture(const KIVIProduct_var& component, const KIVDocument* file) {
  const auto state = KIVProductExtCalls_var::Existing(component);
  if (!state || !state->ShowsVirtualRep()) return false;
  const auto view = KIVI3DGeoVisu_var::Existing(state->GetVirtualRep());
  const KIV3DBagRep_var drawn = view ? view->GiveRep() : nullptr;
  // Children count from 1, so the count is checked before the first one is read. Its model object
  // tells which file is drawn; a null `file` accepts any.
  return drawn && drawn->GetNbChildren() > 0 &&  // else its file was missing
         (!file || drawn->GetChild(1)->GetModelObject() == file->GetImpl());
}

bool PrdHasKeptPicture(const KIVIProduct_var& component) {
  const auto state = KIVProductExtCalls_var::Existing(component);
  return state && state->ShowsVirtualRep();
}

void PrdFindPlacesThatDiffer(const KIVIProduct_var& reference) {
  KIVDocument* const part = PartWithPicture(reference);
  const KIVIDocId_var id = part ? part->GetDocId() : nullptr;
  const KIVDocument* const picture = id ? KIVVisualizationFile::GetInSession(id) : nullptr;
  if (!picture) return;
  // After a replacement, places may still draw the former file without being singled out, so each
  // instance in use is compared with the new one. NoteFormerUnused comes last, when no such place
  // is left out of the set.
  if (KIVVisualizationFile::WasReplaced(id)) {
    PrdForEachInstanceInUse(reference, [&](const KIVISpecObject_var& place) {
      if (Differs(place, picture)) KIVSpecCopies::SingleOut(place);
    });
    KIVVisualizationFile::NoteFormerUnused(id);
  }
  // Drops the places that match the picture again, so that the set does not keep growing.
  KIVSpecCopies::KeepSingledOut(KIVISpecObject_var(reference), [&](const KIVIProduct_var& place) {
    return Differs(place, picture);
  });
}

bool PrdPlacesShowItsPicture(const KIVIProduct_var& reference) {
  // Also false while the cache is off, which sends the callers to the full walk.
  KIVDocument* const part = PartWithPicture(reference);
  return part && !KIVVisualizationFile::WasReplaced(part->GetDocId());
}

void PrdForEachPlaceToTell(const KIVIProduct_var& reference,
                           const std::function<void(const KIVBaseUnknown_var&)>& visit) {
  PrdPlacesShowItsPicture(reference) ? PrdForEachSingledOut(reference, visit)
                                     : PrdForEachInstanceInUse(reference, visit);
}

std::vector<KIVIProduct_var> PrdListShownPlaces(const KIVIProduct_var& reference) {
  if (!PrdPlacesShowItsPicture(reference)) return PrdListVisualizableInstances(reference);
  std::vector<KIVIProduct_var> places;
  PrdForEachSingledOut(reference, [&](const KIVISpecObject_var& place) {
    // Singled-out places can lie in structures that no view shows.
    if (PrdIsRootOnView(place->GetRootFather())) places.emplace_back(place);
  });
  return places;
}

void PrdShowPartsForPictures(const KIVListValKIVBaseUnknown_var& components) {
  const KIVDrawing drawing;
  for (const KIVBaseUnknown_var& component : components) {
    // Called only for its side effect. Components that have already turned are passed over.
    if (PrdHasKeptPicture(component)) (void)PrdActiveRepOf(component);  // it turns when asked
  }
}
