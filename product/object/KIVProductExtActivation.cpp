// Whether a product and its shape are shown in this session, and through which representations.
// While a scene holds the product, the scene has a state of its own for all this.

#include <algorithm>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/representation/KIVVirtualRep.h"
#include "platform/system/KIVSessionState.h"
#include "platform/tree/KIVIRedrawEvent.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVIModelEvents.h"
#include "platform/visualization/KIVModelNotification.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVPrdPrivateServices.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/model/KIVPSPlixorServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdScenes.h"
#include "product/object/KIVProductExt.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"
#include "product/settings/KIVPrdSettings.h"
#include "product/view/PrdViews.h"

namespace {

void TellViewsOf(const KIVIProduct_var& father, const KIVNotification& notification) {
  KIVIModelEvents_var(father)->Dispatch(notification);
  KIVIRedrawEvent_var(father)->RefreshState();
}

/// Whether the reference is loaded, or the cache has a picture of it.
bool CanBeDrawn(const KIVIProduct_var& product) {
  return product->GetReferenceProduct() ||
         PrdIsOnlyVisualized(product, KIVISpecObject_var(product));
}

/// Whether an unload, an undo or a removal has deleted one of these representations.
bool HasLostOneOf(const KIVListValKIVBaseUnknown_var& representations) {
  return std::ranges::any_of(representations, [](const auto& each) { return each->IsNull(); });
}

bool WaitsForItsShapes(const KIVIProduct_var& product) {
  if (!CanBeDrawn(product)) return true;
  if (!KIVPrdSettings::NoDefaultShapesOnOpen()) return false;
  unsigned char isInScene = 0;
  (void)KIVPrdPrivateServices::ProductIsInAScene(product, isInScene);
  return !isInScene;
}

}  // namespace

// The product

unsigned char KIVProductExt::IsActive() { return m_isActive; }

HRESULT KIVProductExt::SetActive() {
  if (m_isActive) return E_FAIL;
  m_isActive = true;
  const KIVIPrdActivation_var father = GetFatherProduct();
  // When the father was inactive too, activating it shows all its components, also this one.
  if (father && FAILED(father->SetActive()) && m_isConnected) {
    TellViewsOf(father, KIVCreate(GetImpl(), father.GetComponent()));
  }
  return S_OK;
}

HRESULT KIVProductExt::SetInactive() {
  if (!m_isActive) return E_FAIL;
  m_isActive = false;
  KIVSpecCopies::Note(KIVISpecObject_var(this));
  const KIVIPrdActivation_var father = GetFatherProduct();
  if (father && father->IsActive() && m_isConnected) TellViewsOf(father, KIVDelete(GetImpl()));
  return S_OK;
}

// The shape of the product

KIVBaseUnknown_var KIVProductExt::GetVirtualRep() { return m_virtualRep.Get(); }

bool KIVProductExt::ForgetVirtualRep() { return std::exchange(m_virtualRep, {}) != nullptr; }

bool KIVProductExt::ShowsVirtualRep() {
  return m_virtualRep && !m_activeReps.IsEmpty() && m_activeReps[1].Get() == m_virtualRep &&
         !HasChoiceOfScene();
}

void KIVProductExt::CatchUpOffView() {
  // During an undo or redo, the stored choice of a shape may not be back yet. And while a scene has
  // chosen what this product shows, the stored choice does not count.
  if (m_mayHaveMissedShapes && !KIVSpecGetUndoRedoMode() && !HasChoiceOfScene()) {
    m_mayHaveMissedShapes = false;
    ShowAsOnOpen();
  }
  TurnFromPictureToPart();
  if (!HasMissedAChange() || !CanBeDrawn(this)) return;
  m_isConnected ? ConnectAndVisualize(nullptr, 0, 0) : ReinitShapeActivation();
}

void KIVProductExt::TurnFromPictureToPart() {
  // Changes the product's own state, also while a scene is open: the scene can end before the next
  // question.
  const KIVScopedValue<bool> itself(m_isBehindScene, true);
  const KIVBaseUnknown_var picture = FirstActiveRep();
  if (!KIVVirtualRep::Of(picture) || !GetReferenceProduct()) return;
  const auto view = KIVI3DGeoVisu_var::Existing(this);
  if (!view || !view->GiveRep() || !ForgetVirtualRep()) return;
  i_ConnectRep(picture, this, /*connect=*/0, /*activate=*/1, 1);
  i_ConnectRep(ActivateChosenRep(), this, /*connect=*/1, /*activate=*/1, 0);
  KIVIModelEvents_var(this)->Dispatch(KIVModify(GetImpl(), IID_KIVBaseUnknown));
}

void KIVProductExt::SettleShapes() {
  CatchUpOffView();
  // GetShapeActivated asks the open scene, which may have a state while the product itself has
  // none. So both are tested.
  if (m_shapeStatus == PrdShapeUnset && GetShapeActivated() == 0) InitShapeActivation();
}

unsigned char KIVProductExt::ShapeActivated() {
  SettleShapes();
  return GetShapeActivated() == 1;
}

void KIVProductExt::SetShapeActivated() { RecordShapeStatus(PrdShapeActive); }

void KIVProductExt::SetShapeInactivated() {
  RecordShapeStatus(PrdShapeInactive);
  if (!TransientModel()) SetChosen(true);
}

void KIVProductExt::SetChosen(bool isChosen) {
  m_isChosen = isChosen;
  if (isChosen) KIVSpecCopies::Note(KIVISpecObject_var(this));
}

PrdShownShapes KIVProductExt::GetShownShapes() {
  const int activation = WantedShapeActivation();
  const bool isPutOff = activation < 0 && m_hasPutOffShapes && !TransientModel();
  return {ActiveReps(), isPutOff ? kPrdShapePutOff : activation, HasHiddenLinks(), m_isChosen,
          HasChoiceOfScene()};
}

void KIVProductExt::RestoreShownShapes(const PrdShownShapes& shapes, bool isOfScene) {
  const KIVScopedValue<bool> itself(m_isBehindScene, !isOfScene);
  (void)RemoveAllActiveReps();
  for (const KIVBaseUnknown_var& active : shapes.representations) (void)AddActiveRep(active);
  RecordShapeStatus(shapes.activation > 0   ? PrdShapeActive
                    : shapes.activation < 0 ? PrdShapeInactive
                                            : PrdShapeUnset);
  RecordHiddenLinks(shapes.isHiddenByChoice);
  if (!isOfScene) {
    m_hasPutOffShapes = shapes.activation == kPrdShapePutOff;
    SetChosen(shapes.isChosen);
  } else if (!shapes.isOfScene) {
    (void)TransientModel()->ForgetActiveReps(GetImpl());
  }
}

void KIVProductExt::ShowAsOnOpen() {
  if (HasChoiceOfScene() && ActiveReps().IsEmpty() && WantedShapeActivation() > 0 &&
      !HasHiddenLinks()) {  // the product's last shape was removed, and the user has not hidden it
    (void)TransientModel()->ForgetActiveReps(GetImpl());
  }
  const bool isOfScene = HasChoiceOfScene();
  if (isOfScene) {
    (void)TransientModel()->DrawAnewAtEnd(GetImpl());
    // the undo may have brought back a shape that this product shows
    if (m_isConnected && KIVSpecGetUndoRedoMode()) {
      KIVIModelEvents_var(this)->Dispatch(KIVModify(GetImpl(), IID_KIVBaseUnknown));
    }
  }
  // Settles the product's own state also while a scene is open: the product shows it again after
  // the scene ends, and after an undo.
  const KIVScopedValue<bool> itself(m_isBehindScene, true);
  const bool isSettled = m_shapeStatus != PrdShapeUnset || (m_isConnected && m_isActive);
  if (!isSettled || m_hasPutOffShapes || !GetReferenceProduct()) return;
  if (m_isChosen && !HasLostOneOf(m_activeReps)) return;
  const KIVBaseUnknown_var stored = PrdMainBagToRead(this);
  const bool isDefault = m_activeReps.Size() == 1 && m_activeReps[1] == DefaultRepIn(stored);
  if (isDefault && !HasStoredChoice(stored)) return;

  const PrdShownShapes before = GetShownShapes();
  (void)RemoveAllActiveReps();
  ReinitShapeActivation(/*atOnce=*/before.activation == 1);
  const PrdShownShapes after = GetShownShapes();
  if (isOfScene || after.representations == before.representations) return;
  const KIVPrdLogLock noUndo;
  Exchange(
      before, after, /*redraw=*/1, [] {}, /*draws=*/m_isConnected);
}

void KIVProductExt::RecordShapeStatus(PrdShapeStatus status) {
  RecordHiddenLinks(false);
  const KIVITransientModel_var scene = TransientModel();
  const int state = status == PrdShapeUnset ? -1 : status == PrdShapeActive;
  if (scene && SUCCEEDED(scene->SetActivationState(GetImpl(), state))) return;
  m_hasPutOffShapes = false;
  m_shapeStatus = status;
}

void KIVProductExt::RecordHiddenLinks(bool hasSome) {
  if (TransientModel()) {
    m_hasHiddenLinksInScene = hasSome;
  } else {
    m_hasHiddenLinks = hasSome;
  }
}

bool KIVProductExt::HasHiddenLinks() {
  return HasChoiceOfScene() ? m_hasHiddenLinksInScene : m_hasHiddenLinks;
}

bool KIVProductExt::HasChoiceOfScene() {
  const KIVITransientModel_var scene = TransientModel();
  KIVListValKIVBaseUnknown_var active;
  return scene && SUCCEEDED(scene->ListActiveReps(GetImpl(), active));
}

int KIVProductExt::GetShapeActivated() {
  const int wanted = WantedShapeActivation();
  const bool mayHaveNone = wanted == 1 && (m_activeReps.IsEmpty() || HasLostOneOf(m_activeReps));
  const bool hasNone = mayHaveNone && GetReferenceProduct() && !IsAssociatedToShape(-1);
  return hasNone ? 0 : wanted;
}

int KIVProductExt::WantedShapeActivation() {
  const KIVITransientModel_var scene = TransientModel();
  if (int state = -1; scene && SUCCEEDED(scene->GetActivationState(GetImpl(), state))) {
    return state == 1 ? 1 : state == 0 ? -1 : 0;
  }
  return m_shapeStatus == PrdShapeActive ? 1 : m_shapeStatus == PrdShapeInactive ? -1 : 0;
}

void KIVProductExt::InitShapeActivation() {
  if (m_shapeStatus == PrdShapeInactive || WantedShapeActivation() < 0 || !m_isActive) return;
  // When a removal is undone, the product shows again what was chosen for the session or in the
  // scene.
  const KIVListValKIVBaseUnknown_var active = ActiveReps();
  const bool isThere = active.IsEmpty() ? HasHiddenLinks() : !HasLostOneOf(active);
  if (!isThere || !(HasChoiceOfScene() || m_isChosen)) return ReinitShapeActivation();
  // A choice can be made before m_shapeStatus was ever set.
  if (m_shapeStatus == PrdShapeUnset && !m_activeReps.IsEmpty()) m_shapeStatus = PrdShapeActive;
}

void KIVProductExt::ReinitShapeActivation(bool atOnce) {
  // A scene that has chosen no representations for this product shows the product's own. But when a
  // setting keeps these off after an open, they are activated in the scene alone.
  const bool isFollowed =
      TransientModel() && !HasChoiceOfScene() &&
      (m_shapeStatus == PrdShapeActive || !KIVPrdSettings::NoDefaultShapesOnOpen());
  const KIVScopedValue<bool> itself(m_isBehindScene, m_isBehindScene || isFollowed);
  if (m_activeReps.IsEmpty() && !TransientModel()) m_isChosen = false;
  // Asked first, since this may upgrade the data of the product.
  const bool isPresentVersion = GetPrdVersion() == KIVPrdVersion3;
  const KIVIProduct_var self = Self();
  const KIVBaseUnknown_var stored = PrdMainBagToRead(this);
  const KIVIProductRep_var bag = PrdMainBagOf(self, stored);
  const bool hasShape = isPresentVersion ? bag && CountReps(stored) > 0 : IsAssociatedToShape(-1);
  if (!hasShape) return;
  if (!atOnce && WaitsForItsShapes(self)) {
    // Shapes that are shown already are not put off.
    m_hasPutOffShapes = m_activeReps.IsEmpty() && KIVPrdSettings::GetForceNoDefaultShapesOnOpen();
    KIVPSPlixorServices::ShapeActivationforYBT(bag);
  } else if (isPresentVersion) {
    ActivateAsOnOpen(stored);
  }

  if (const KIVITransientModel_var scene = TransientModel()) {
    (void)scene->InitActivation(GetImpl());
  } else {
    KIVIPrdRepresentation_var active;
    if (bag) (void)bag->GetActiveRep(active);
    m_shapeStatus = active ? PrdShapeActive : PrdShapeInactive;
  }
}

KIVIPrdRepresentation_var KIVProductExt::ActivateChosenRep() {
  const KIVScopedValue<bool> itself(m_isBehindScene, !HasChoiceOfScene());
  const KIVIProductRep_var bag = PrdMainBagOf(this);
  if (!bag) return nullptr;
  const KIVUnicodeString chosen = PrdChosenRepName(bag, PrdOwnMainBagOf(this));
  KIVIPrdRepresentation_var found;
  const bool isFound = !chosen.IsEmpty() && bag->GetRep(chosen, found, /*fallback=*/0) != 0;
  (void)bag->SetActiveRep(isFound ? chosen : KIVUnicodeString("Default"));
  return PrdActiveRepOf(this);
}

void KIVProductExt::ShowPutOffShapes(unsigned char atOnce) {
  if (!m_hasPutOffShapes || GetPrdVersion() != KIVPrdVersion3) return;
  const auto isLoaded = [](const KIVIPrdRepresentation_var& representation) {
    return SUCCEEDED(representation->GetLoadState(1));
  };
  const KIVListValKIVBaseUnknown_var stored = StoredReps();
  if (!atOnce && (!m_isConnected || std::none_of(stored.begin(), stored.end(), isLoaded))) return;
  // While the open scene has chosen representations for this product, the product's own are
  // activated but not drawn: they appear when the scene ends.
  const bool isFollowed = !HasChoiceOfScene();
  if (isFollowed) RecordShapeStatus(PrdShapeUnset);  // a scene may have put off shapes too
  const KIVScopedValue<bool> itself(m_isBehindScene, true);
  ActivateAsOnOpen(PrdMainBagToRead(this));
  const KIVListValKIVBaseUnknown_var active = MainActiveReps();
  RecordShapeStatus(active.IsEmpty() ? PrdShapeInactive : PrdShapeActive);
  for (const KIVIPrdRepresentation_var shown : active) {
    if (m_isConnected && isFollowed) _AddVisuRep(shown, /*redraw=*/1);
  }
}

void KIVProductExt::ActivateAsOnOpen(const KIVBaseUnknown_var& bag) {
  const bool showsAll = KIVPSCmdAvailabilityService::IsValidProdForMultiRep(Self()) &&
                        KIVPSPlixorServices::GetFlagForMultiRep();
  // An unloaded part has no stored representations, and is drawn from the cache.
  const auto several = showsAll ? StoredReps() : KIVListValKIVBaseUnknown_var();
  if (several.IsEmpty() || HasStoredChoice(bag)) {
    if (const KIVIPrdRepresentation_var shown = RepOnOpen(bag)) {
      LeaveOtherReps();
      (void)Activate(shown);
    }
  }
  for (const KIVIPrdRepresentation_var representation : several) (void)Activate(representation);
}

// Several representations at once

HRESULT KIVProductExt::ListActiveRepLinks(KIVListValKIVBaseUnknown_var& links) {
  links.RemoveAll();
  TurnFromPictureToPart();
  for (const KIVBaseUnknown_var& active : ActiveReps()) {
    // a scene may still list a representation that an undo has removed
    if (!active->IsNull()) links.Append(active);
  }
  return S_OK;
}

HRESULT KIVProductExt::ListActiveRepLinksNames(KIVListValKIVUnicodeString& names) {
  names.RemoveAll();
  KIVListValKIVBaseUnknown_var links;
  (void)ListActiveRepLinks(links);
  for (const KIVIPrdRepresentation_var representation : links) {
    const KIVUnicodeString name = representation->GetName();
    names.Append(name.IsEmpty() ? "Default" : name);
  }
  return S_OK;
}

HRESULT KIVProductExt::ListAccessibleShapes(KIVListValKIVBaseUnknown_var& shapes) {
  shapes.RemoveAll();
  TurnFromPictureToPart();
  for (const KIVBaseUnknown_var& active : ActiveReps()) shapes.Append(PrdShapesOf(active));
  return S_OK;
}

HRESULT KIVProductExt::ActivateRepLink(const KIVUnicodeString& name,
                                       unsigned char deactivateOthers) {
  LoadForRep(name);
  SettleShapes();
  const KIVIProductRep_var bag = MainBagFeature();
  KIVIPrdRepresentation_var representation;
  if (!bag || !bag->GetRep(name, representation, /*fallback=*/1)) {
    return PrdFailure();
  }
  if (KIVPrdRealPrivateServices::CyclicityTestForShapeActivation(this, representation)) {
    return PrdRefuse("ProductERR_37");
  }
  if (deactivateOthers) (void)DeactivateAllLinks();
  const PrdShownShapes before = GetShownShapes();
  if (before.representations.Locate(representation)) return S_FALSE;
  // The scene has no choice for this product yet. It starts with the representations that are
  // shown.
  for (const KIVBaseUnknown_var& shown : before.representations) (void)AddActiveRep(shown);
  RecordHiddenLinks(before.isHiddenByChoice);
  if (const HRESULT result = AddActiveRep(representation); FAILED(result)) return result;
  if (!TransientModel()) SetChosen(true);
  TellOfShown(before, [&] { VisualizeRepLink(representation); });
  return S_OK;
}

HRESULT KIVProductExt::DeactivateRepLink(const KIVIPrdRepresentation_var& representation) {
  if (!representation) return S_OK;
  SettleShapes();
  const PrdShownShapes before = GetShownShapes();
  if (!before.representations.Locate(representation)) return S_OK;
  for (const KIVBaseUnknown_var& shown : before.representations) (void)AddActiveRep(shown);
  const KIVITransientModel_var scene = TransientModel();
  if (!scene || FAILED(scene->RemoveActiveRep(GetImpl(), representation))) {
    m_activeReps.RemoveValue(KIVBaseUnknown_var(representation));
    SetChosen(true);
  }
  RecordHiddenLinks(true);
  TellOfShown(before, [&] { UnvisualizeRepLink(representation); });
  return S_OK;
}

HRESULT KIVProductExt::DeactivateAllLinks() {
  SettleShapes();
  const KIVListValKIVBaseUnknown_var active = ActiveReps();
  for (int i = active.Size(); i >= 1; --i) (void)DeactivateRepLink(active[i]);
  return S_OK;
}

void KIVProductExt::VisualizeRepLink(const KIVIPrdRepresentation_var& representation) {
  PrdAnnounce(this, KIVNew<KIVPrsVisuNotification>(this, representation), PrdForThisProduct);
  RestartConnectorWatches();
}

void KIVProductExt::UnvisualizeRepLink(const KIVIPrdRepresentation_var& representation) {
  PrdAnnounce(this, KIVNew<KIVPrsUnVisuNotification>(this, representation), PrdForThisProduct);
  StopConnectorWatches();
}
