// Choosing the representation that a product shows, as a command does: with undo and notifications.

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVITransientModel.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/visualization/KIVIModelFather.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/loading/KIVPrdVisuModification.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdWorkModeServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdWalks.h"
#include "product/object/KIVProductExt.h"

namespace {

/// Whether the product lies below an assembly that contains itself, as in a ring of documents.
/// Walks down the structure end above such a product, but copies of it may exist.
bool LiesBehindARing(KIVISpecObject_var product) {
  // The climb starts at the father, so the product itself is not tested. The parameter is a copy,
  // which leaves the caller's handle where it was.
  while ((product = product->GetFather())) {
    if (KIVSpecCopies::LiesInItsReference(product)) return true;
  }
  return false;
}

/// The product and its instances, as far as a view shows them; all of them when no view shows any.
std::vector<KIVIProduct_var> ShownInstancesOrAll(const KIVISpecObject_var& product) {
  std::vector<KIVIProduct_var> instances = PrdListVisualizableInstances(product);
  // The fallback depends on what the view lists, not on what remains after the ring filter below.
  // When the filter removes every instance, the list stays empty and the caller's loop does
  // nothing and returns S_OK.
  if (instances.empty()) {
    PrdForEachInstance(product, [&](const auto& each) { instances.emplace_back(each); });
  }
  std::erase_if(instances, LiesBehindARing);
  return instances;
}

KIVUnicodeString NameOnOpen(const KIVBaseUnknown_var& bag) {
  const bool hasChoice = KIVPrdRealPrivateServices::IsActivationStatePersistent(bag);
  return hasChoice ? KIVPrdRealPrivateServices::GetShapeNamePersistActivation(bag) : "Default";
}

/// Whether the bag has to store `name` as the choice for the next open. If `isWanted` is not set,
/// this is so only when the bag stores another choice already.
bool IsNewForNextOpen(const KIVISpecAttrAccess_var& bag, const KIVUnicodeString& name,
                      bool isWanted) {
  // Without a stored choice, only an explicit wish writes one. Showing a shape for the session
  // then leaves the bag as it is.
  if (!KIVPrdRealPrivateServices::IsActivationStatePersistent(bag)) return isWanted;
  const KIVUnicodeString stored = KIVPrdRealPrivateServices::GetShapeNamePersistActivation(bag);
  // Without `isWanted`, a stored "Shape 1" is compared as "Default". Choosing "Default" then gives
  // false and the bag stays unchanged, while with `isWanted` the same choice gives true and is
  // stored.
  return name != (stored == "Shape 1" && !isWanted ? KIVUnicodeString("Default") : stored);
}

/// Whether showing the representation in the product once more would change nothing. False for
/// several shapes, since one of them may have been loaded meanwhile.
bool IsShownWhole(const KIVIPrdRepresentation_var& representation, const KIVBaseUnknown* product) {
  const KIVISpecAttrAccess_var attributes(representation);
  if (attributes && attributes->GetListSize(kPrdKeys.PRDREP_Shapes) > 1) return false;
  const KIVIModelFather_var above(representation);
  // A representation without a model father counts as not shown, so Exchange draws it again.
  return above && TakeList(above->ListConnected()).Locate(product) != 0;
}

}  // namespace

HRESULT KIVProductExt::SetActiveShapeRep(const KIVUnicodeString& name, unsigned char redraw,
                                         unsigned char allInstances, const KIVRepMode& mode,
                                         unsigned char variant, unsigned char persist) {
  if (!allInstances) {
    if (const KIVError_var error = PrdObjectionToCommand(this, "RepActivatation")) {
      return KIVError::KIVSetLastError(error);
    }
    // An empty name asks for no shape, so there is no name to put into the message and the plain
    // code is passed on.
    return KIVWithOwnReason(
        [&] { return SetActiveShapeRepOnElement(name, redraw, mode, variant, persist); },
        [&](HRESULT code) {
          return name.IsEmpty() ? code : PrdRefuseOn(Self(), "ProductERR_837", name, code);
        });
  }

  HRESULT overall = S_OK;
  for (const KIVIProduct_var& instance : ShownInstancesOrAll(this)) {
    const HRESULT result =
        Of(instance)->SetActiveShapeRepOnElement(name, redraw, mode, variant, persist);
    if (SUCCEEDED(result)) continue;
    // A failure with an error object ends the loop, and instances handled earlier keep their new
    // shape. A failure without one only turns the result into S_FALSE, which SUCCEEDED still
    // accepts, and the loop goes on.
    if (const KIVError_var error = KIVError::KIVGetLastError(result))
      return KIVError::KIVSetLastError(error);
    overall = S_FALSE;
  }
  return overall;
}

void KIVProductExt::SetActiveShapeRep(int, unsigned char redraw, unsigned char allInstances) {
  const KIVIProductRep_var bag = PrdMainBagOf(this);
  // Without a bag the name stays empty, which the call below takes as a wish to show no shape.
  const KIVUnicodeString name = bag ? bag->GetDefaultName() : KIVUnicodeString();
  (void)SetActiveShapeRep(name, redraw, allInstances, KIVRep3D, 1, /*persist=*/0);
}

HRESULT KIVProductExt::SetActiveShapeRep(const KIVILinkableObject_var& shape, unsigned char redraw,
                                         unsigned char allInstances, const KIVRepMode& mode,
                                         unsigned char variant, const KIVUnicodeString&) {
  // Only a null shape is accepted here, and it means that the product shall show no shape. The
  // last parameter is not used.
  if (shape) return PrdFailure();
  return SetActiveShapeRep(KIVUnicodeString(), redraw, allInstances, mode, variant, /*persist=*/0);
}

HRESULT KIVProductExt::SetActiveShapeRepOnElement(const KIVUnicodeString& name,
                                                  unsigned char redraw, const KIVRepMode& mode,
                                                  unsigned char variant, unsigned char persist) {
  if (GetPrdVersion() != KIVPrdVersion3) return PrdFailure();
  LoadForRep(name);
  // A part that is drawn from the cache has no bag before its document is loaded, and needs none
  // here.
  const bool needsBag = persist || !HasVirtualRep();
  const KIVIProductRep_var bag = GetBagOfReps(this, mode, variant, /*create=*/needsBag);
  // Comes after the line above because it never creates a bag itself, but must find one that was
  // just created there.
  const KIVISpecAttrAccess_var stored = GetBagRepFeature(this, mode, variant, /*create=*/0, 0);
  if (!bag || (needsBag && !stored)) return PrdFailure();

  // "Default" can also be chosen for a product without shapes; a representation of any other name
  // must exist.
  KIVIPrdRepresentation_var wanted;
  if (!name.IsEmpty() && name != "Default" && !bag->GetRep(name, wanted, /*fallback=*/1)) {
    return PrdFailure();
  }
  // Settling can itself activate representations that were still due. It has to come before the
  // snapshot, or these would be missing from `before`, and neither the undo nor Exchange would
  // know of them.
  SettleShapes();
  const PrdShownShapes before = GetShownShapes();
  const HRESULT activated = KIVWithOwnReason([&] { return bag->SetActiveRep(name); });
  // The error is kept and returned only at the end. After a failure the active representations are
  // removed, and the view and the undo record still have to follow that change.
  const KIVError_var error = KIVError::KIVGetLastError(activated);
  if (FAILED(activated)) (void)RemoveAllActiveReps();
  // Has to come before SetChosen below: outside a scene, SetShapeInactivated marks the product as
  // chosen, and the test below then decides anew.
  if (!error) name.IsEmpty() ? SetShapeInactivated() : SetShapeActivated();
  const bool isForNextOpen =
      !error && (persist || !TransientModel()) && IsNewForNextOpen(stored, name, persist);
  if (!TransientModel()) {
    const bool isAsOnOpen = isForNextOpen || name == NameOnOpen(stored);
    // The mark stops ShowAsOnOpen from replacing the choice. With nothing stored and `persist` 0,
    // "Default" matches the name on open and leaves the mark off, while "Shape 2" sets it. Several
    // active representations also set it, since the bag stores a single name.
    SetChosen(m_activeReps.Size() > 1 || !isAsOnOpen);
  } else if (isForNextOpen) {
    // The user has chosen the representation in a scene. The product itself shows it after the
    // scene ends.
    const KIVScopedValue<bool> itself(m_isBehindScene, true);
    // Taken before the removal below, as the state that an undo gives back to the product itself.
    const PrdShownShapes own = GetShownShapes();
    (void)RemoveAllActiveReps();
    (void)bag->SetActiveRep(name);
    // SetShapeInactivated would not do here, because it could also mark the product as chosen. No
    // mark is needed, since the bag is about to store this name.
    RecordShapeStatus(name.IsEmpty() ? PrdShapeInactive : PrdShapeActive);
    m_isChosen = false;
    PrdRecordForUndo<KIVPrdVisuModification>(this, this, own);
  }
  // The bag is written inside the callback, so that it happens between hiding the old
  // representations and drawing the new ones.
  ShowInstead(before, redraw, [&] {
    if (!isForNextOpen) return;
    (void)KIVPrdRealPrivateServices::SetShapeNamePersistActivation(stored, name);
    RecordOwnBag();
  });
  return error ? KIVError::KIVSetLastError(error) : S_OK;
}

void KIVProductExt::ShowInstead(const PrdShownShapes& before, unsigned char redraw,
                                const std::function<void()>& store) {
  const PrdShownShapes after = GetShownShapes();
  const auto show = [&] { Exchange(before, after, redraw, store); };
  // Exchange also runs when nothing changed, since the choice may still have to be stored and a
  // representation with several shapes is drawn again. Only the undo record is left out.
  after == before ? show() : TellOfShown(before, show);
}

void KIVProductExt::Exchange(const PrdShownShapes& before, const PrdShownShapes& after,
                             unsigned char redraw, const std::function<void()>& store, bool draws) {
  // With A and B before and B and C after, A is hidden and C is shown. B is left alone if it is
  // shown whole, otherwise it is hidden and shown again. The test runs afresh in each loop.
  const auto changes = [&](const KIVIPrdRepresentation_var& representation) {
    return !before.representations.Locate(representation) ||
           !after.representations.Locate(representation) || !IsShownWhole(representation, this);
  };
  for (const KIVIPrdRepresentation_var hidden : before.representations) {
    if (!changes(hidden)) continue;
    PrdRaise<KIVPrdRepRemovedNotification>(PrdForThisProduct, this, hidden);
    _RemoveVisuRep(hidden, redraw);
  }
  store();
  for (const KIVIPrdRepresentation_var shown : after.representations) {
    if (!changes(shown)) continue;
    PrdRaise<KIVPrdRepAddedNotification>(PrdForThisProduct, this, shown);
    // The notification goes out even when nothing is drawn; then only the connector watches are
    // restarted.
    draws ? _AddVisuRep(shown, redraw) : RestartConnectorWatches();
  }
}

void KIVProductExt::TellOfShown(const PrdShownShapes& before, const std::function<void()>& tell) {
  // Callers change the active representations first and pass the state from before. The same
  // object is recorded on both sides of `tell`, so that whatever `tell` records lies between the
  // two.
  const auto change = KIVNew<KIVPrdVisuModification>(this, before);
  PrdRecordForUndo(this, change);
  tell();
  PrdRecordForUndo(this, change);
}

HRESULT KIVProductExt::GetActiveShapeRep(KIVILinkableObject_var& shape, const KIVRepMode& mode,
                                         unsigned char variant) {
  // Cleared first, so that each failing exit leaves the caller with null.
  shape = nullptr;
  SettleShapes();
  if (GetPrdVersion() != KIVPrdVersion3) return E_FAIL;
  const KIVIProductRep_var bag = GetBagOfReps(this, mode, variant, /*create=*/0);
  KIVIPrdRepresentation_var active;
  if (!bag || FAILED(bag->GetActiveRep(active))) return E_FAIL;

  const auto shapes = TakeList(KIVIPrsRep_var(active)->ListShapes());
  // Lists count from 1. Only the first shape is given, and an active representation without shapes
  // ends in E_FAIL.
  if (!shapes.IsEmpty()) shape = shapes[1];
  return shape ? S_OK : E_FAIL;
}

// Drops the result code, so a failure shows only as null.
KIVILinkableObject_var KIVProductExt::GetActiveShapeRep() {
  KIVILinkableObject_var shape;
  (void)GetActiveShapeRep(shape, KIVRep3D, 1);
  return shape;
}

int KIVProductExt::GetActiveShapeIndex() { return 0; }

HRESULT KIVProductExt::GetActiveShapeName(KIVUnicodeString& name, const KIVRepMode&,
                                          unsigned char) {
  const KIVIProductRep_var bag = PrdMainBagOf(this);
  if (!bag) return E_FAIL;
  // Settles first, because the active name can change when shapes that are still due get
  // activated. Without a bag, the method has already returned and `name` is untouched.
  SettleShapes();
  name = bag->GetActiveName();
  return S_OK;
}

HRESULT KIVProductExt::LoadInsideVisuMode(unsigned char) {
  if (!KIVPrdNewVisuMode()) return E_FAIL;
  const KIVUnicodeString needed = "ProdMode";
  KIVIProduct_var self(this);
  KIVUnicodeString current;
  // When the lower of the two modes is the needed one, the current mode already suffices and
  // nothing is changed. If the current mode cannot be read, the change is requested anyway.
  const bool isLoaded = KIVPrdWorkModeServices::CurrentWorkMode(current, self) == S_OK &&
                        KIVPrdWorkModeServices::MinimumWorkMode(current, needed) == needed;
  return isLoaded ? S_OK : KIVPrdWorkModeServices::ChangeWorkMode(needed, self);
}
