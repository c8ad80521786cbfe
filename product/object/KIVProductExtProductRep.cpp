// The product as its own main bag. The bag's feature stores the representations, and which one is
// the default. Which ones are active is known for this session only, by the scene or the product.

#include <string>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/document/KIVOpenScope.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/representation/KIVIPrsRep.h"
#include "platform/representation/KIVVirtualRep.h"
#include "platform/system/KIVEnvironment.h"
#include "platform/visualization/KIVDrawing.h"
#include "product/errors/PrdErrors.h"
#include "product/events/KIVPrdModification.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/events/PrdNotifications.h"
#include "product/events/PrdOnView.h"
#include "product/events/PrdVirtualReps.h"
#include "product/interfaces/KIVAsmPartUpdtCalls.h"
#include "product/interfaces/KIVIAsmPiecesFactory.h"
#include "product/interfaces/KIVIPDMLog.h"
#include "product/interfaces/KIVPrdRealPrivateServices.h"
#include "product/loading/KIVPrdVisuModification.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/KIVPrdReplayScope.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdListChange.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdPresence.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdRoots.h"
#include "product/model/PrdScenes.h"
#include "product/model/PrdUpgrade.h"
#include "product/model/PrdWalks.h"
#include "product/object/KIVProductExt.h"
#include "product/publications/PrdPublicationLinks.h"
#include "product/settings/KIVPSCmdAvailabilityService.h"
#include "product/settings/KIVPrdDevelFlags.h"
#include "product/settings/KIVPrdSettings.h"

namespace {

/// Stands for the default representation wherever a name is expected.
constexpr const char* kDefault = "Default";

KIVUnicodeString NameOf(const KIVIPrdRepresentation_var& representation) {
  return representation ? representation->GetName() : KIVUnicodeString();
}

bool HasLink(KIVIPrsRep* representation, const _SEQUENCE_octet& link) {
  for (int i = 1, count = representation->GetCount(); i <= count; ++i) {
    int isEqual = 0;
    if (SUCCEEDED(KIVCompareName_B(representation->GetLink(i), link, isEqual)) && isEqual) {
      return true;
    }
  }
  return false;
}

repMode ToRepMode(int mode) {
  return mode == RM_DESIGN || mode == RM_VISUALIZATION ? static_cast<repMode>(mode) : RM_DEFAULT;
}

/// Updates the views and the trees of all instances. A tree node may list the shapes, or bear the
/// name of the active one.
void ShowAsOnOpenInAll(const KIVIProduct_var& reference) {
  {
    const KIVDrawing drawing;
    // The first instance that shows another shape opens the file of that shape. The end of the open
    // draws all instances that show the shape by then. With this scope, the end comes when all
    // instances have changed.
    const KIVOpenScope opened;
    PrdForEachInstance(reference, [](const KIVBaseUnknown_var& instance) {
      // An instance without this extension was never shown, and has nothing to change.
      if (const auto product = KIVProductExtCalls_var::Existing(instance)) product->ShowAsOnOpen();
    });
  }
  PrdRedrawNodes(reference);
}

/// Undo record for a change of a reference's shapes. After an undo or redo, makes all instances
/// show the present shapes, and the update of the reference find its inputs again. One record
/// stands before the change and one behind it, so that undo and redo each end with one.
class ShapesRecord final : public KIVPrdSmallRecord {
 public:
  explicit ShapesRecord(const KIVIProduct_var& reference) : m_reference(reference) {}

  void Redo() override { Follow(); }
  void Refuse() override { Follow(); }

 private:
  void Follow() const {
    PrdFindUpdateInputsLater(m_reference);
    const KIVPrdReplayScope replay;
    const KIVPrdDispatchOff forTheViewsAlone;
    ShowAsOnOpenInAll(m_reference);
  }

  const KIVIProduct_var m_reference;
};

/// Undo record for a component that chooses in a bag of its own what it shows, because its
/// reference is not loaded. After each undo or redo, draws what the component has to show then:
/// what its own bag says or, without one, the bag of its reference.
class OwnBagRecord final : public KIVPrdModification {
 public:
  explicit OwnBagRecord(KIVIProduct* component)
      : KIVPrdModification(component, nullptr, PrdForThisProduct, 1) {}

  void Refuse() override { AddModificationToDocument(PrdUndo); }
  void Redo() override { AddModificationToDocument(PrdRedo); }
  void ReplayUndo() override { ShowPresentRepresentations(); }
  void ReplayRedo() override { ShowPresentRepresentations(); }

 private:
  void ShowPresentRepresentations() const {
    const KIVPrdLogLock noUndo;
    PrdForEachInstance(m_product.Get(), [](const KIVIProductInSession_var& instance) {
      KIVIPrdRepresentation_var shown;
      (void)KIVIProductRep_var(instance)->GetActiveRep(shown);
      if (!shown || !(shown->IsNull() || KIVVirtualRep_var(shown))) return;
      instance->ConnectAndVisualize(KIVNew<KIVPrdTotalNotification>(instance), /*redraw=*/1,
                                    /*allInstances=*/0);
    });
  }
};

}  // namespace

void KIVProductExt::RecordOwnBag() {
  PrdRecordForUndo<OwnBagRecord>(this, KIVIProduct_var(this).Get());
}

// The version of the stored data

KIVPrdVersionInfo KIVProductExt::GetPrdVersion() {
  if (m_version != KIVPrdVersionUnknown) return m_version;
  m_version = FindVersion();
  if (m_version != KIVPrdVersion2) return m_version;
  if (!GetReference()) {
    m_version = KIVPrdVersionUnknown;  // The reference may yet come, with a later version.
    return KIVPrdVersion2;
  }
  FollowUpgradeOfReference();
  return m_version;
}

KIVPrdVersionInfo KIVProductExt::FindVersion() {
  KIVISpecAttrKey* const key = kPrdKeys.ASMPRODUCT_PrdVersion;
  // An instance nearly always has the version of its reference, which has worked that out already.
  const KIVProductExtCalls_var startUp = KIVSpecStructure::StartUpBehind(this, key);
  if (startUp && startUp != this && startUp->GetPrdVersion() == KIVPrdVersion3) {
    return KIVPrdVersion3;
  }
  const KIVISpecAttrAccess_var attributes(this);
  const bool isDeclared = attributes->HasAttribute(key);
  if (KIVPrdDevelFlags::NoMorePartR1()) {
    return isDeclared || KIVPrdNewVisuMode() ? KIVPrdVersion3 : KIVPrdVersionUnknown;
  }
  if (IsReference() == E_INVALIDARG) return KIVPrdVersionUnknown;  // a start-up of a catalog

  if (attributes->HasValue(key)) {
    const int stored = attributes->GetInteger(key);
    const bool isKnown = stored >= KIVPrdVersion1 && stored <= KIVPrdVersion3;
    return isKnown ? static_cast<KIVPrdVersionInfo>(stored) : KIVPrdVersionUnknown;
  }
  if (i_GetReferenceProduct()) return KIVPrdVersion1;
  if (IsNotLoadedBecauseOfNewVisuMode(KIVISpecObject_var(this))) return KIVPrdVersion3;
  return !isDeclared && KIVPrdNewVisuMode() ? KIVPrdVersion3 : KIVPrdVersionUnknown;
}

void KIVProductExt::FollowUpgradeOfReference() {
  const KIVISpecObject_var source = GetReference();
  const KIVProductExtCalls_var sourceProduct(source);
  const KIVPrdVersionInfo version =
      sourceProduct ? sourceProduct->GetPrdVersion() : KIVPrdVersionUnknown;
  if (version == KIVPrdVersion2) (void)PrdUpgradeBagRepLinks(this);
  if (version != KIVPrdVersion3) return;

  // The call of GetPrdVersion above can upgrade the reference, and with it this product.
  if (KIVISpecAttrAccess_var(this)->GetInteger(kPrdKeys.ASMPRODUCT_PrdVersion) == KIVPrdVersion2) {
    (void)(source->GetReference() ? PrdUpgradeInstanceFromRef(this)
                                  : PrdUpgradeGeometryToBag(this));
  }
  m_version = KIVPrdVersion3;
}

int KIVProductExt::GetVersion() { return KIVPrdVersion3; }

// Reading the bag

KIVBaseUnknown_var KIVProductExt::MainBagFeature() { return PrdMainBagFeatureOf(this); }

HRESULT KIVProductExt::GetListOfRep(KIVListValKIVBaseUnknown_var*& representations) {
  const KIVISpecAttrAccess_var bag = MainBagFeature();
  representations = bag ? bag->ListValues(kPrdKeys.PRDBAGREP_Reps) : nullptr;
  return representations ? S_OK : E_FAIL;
}

KIVListValKIVBaseUnknown_var KIVProductExt::StoredReps() { return PrdRepsIn(this); }

bool KIVProductExt::HasVirtualRep() {
  if (!KIVPrdDevelFlags::VirtualRep() || !KIVPrdSettings::IsCacheOn()) return false;
  const bool isKeptUnloaded = KIVIsEnvSetOnce("VisuModeKIVProduct") && !GetReferenceProduct() &&
                              !KIVPrdIsABrokenProduct(this);
  return isKeptUnloaded || IsNotLoadedBecauseOfNewVisuMode(KIVISpecObject_var(this));
}

KIVBaseUnknown_var KIVProductExt::MakeVirtualRep() {
  if (!m_virtualRep) m_virtualRep = KIVNew<KIVVirtualRep>(GetImpl()).Get();
  return m_virtualRep.Get();
}

void KIVProductExt::LoadForRep(const KIVUnicodeString& name) {
  if (!name.IsEmpty() && name != kDefault && HasVirtualRep()) (void)PrdLoadedReferenceOf(this);
}

int KIVProductExt::GetSize() { return CountReps(PrdMainBagToRead(this)); }

int KIVProductExt::CountReps(const KIVBaseUnknown* bag) {
  const int stored = KIVSpecStructure::SizeOf(bag, kPrdKeys.PRDBAGREP_Reps);
  return stored > 0 ? stored : HasVirtualRep();
}

bool KIVProductExt::OwnsBag(const KIVBaseUnknown* bag) const {
  return bag && KIVSpecStructure::FatherOf(bag) == GetImpl();
}

KIVListValKIVUnicodeString* KIVProductExt::ListShapeRep() {
  auto names = std::make_unique<KIVListValKIVUnicodeString>();
  for (const KIVBaseUnknown_var& stored : StoredReps()) names->Append(NameOf(stored));
  return names.release();
}

KIVIPrdRepresentation_var KIVProductExt::GetStoredDefaultRep(const KIVBaseUnknown_var& bag) {
  // A part stores no default representation, and each of its occurrences asks. So this is tested
  // first.
  if (KIVSpecStructure::SizeOf(bag, kPrdKeys.PRDBAGREP_DftRep) <= 0) return nullptr;
  const KIVISpecObject_var chosen =
      KIVISpecAttrAccess_var(bag)->GetSpecObject(kPrdKeys.PRDBAGREP_DftRep);
  if (!chosen) return nullptr;
  for (int i = 1, count = KIVSpecStructure::SizeOf(bag, kPrdKeys.PRDBAGREP_Reps); i <= count; ++i) {
    const KIVBaseUnknown_var stored = KIVSpecStructure::ElementAt(bag, kPrdKeys.PRDBAGREP_Reps, i);
    if (KIVSpecObjServices::IsMadeFrom(stored, chosen)) return stored;
  }
  return nullptr;
}

HRESULT KIVProductExt::GetDefaultRep(KIVIPrdRepresentation_var& representation) {
  representation = DefaultRepIn(PrdMainBagToRead(this));
  return representation ? S_OK : E_FAIL;
}

KIVIPrdRepresentation_var KIVProductExt::DefaultRepIn(const KIVBaseUnknown_var& bag) {
  KIVIPrdRepresentation_var representation;
  if (KIVSpecStructure::SizeOf(bag, kPrdKeys.PRDBAGREP_Reps) > 0) {
    // Each place shows a copy of the representation, which lies in a bag of its own.
    const KIVBaseUnknown_var own = OwnsBag(bag) ? bag : MainBagFeature();
    representation = GetStoredDefaultRep(own);
    if (!representation) {
      representation = KIVSpecStructure::ElementAt(own, kPrdKeys.PRDBAGREP_Reps, 1);
    }
  }
  if (!representation && HasVirtualRep()) representation = MakeVirtualRep();
  return representation;
}

KIVUnicodeString KIVProductExt::GetDefaultName() {
  KIVIPrdRepresentation_var representation;
  (void)GetDefaultRep(representation);
  return NameOf(representation);
}

int KIVProductExt::GetRep(const KIVUnicodeString& name, KIVIPrdRepresentation_var& representation,
                          unsigned char fallback) {
  representation = nullptr;
  const KIVListValKIVBaseUnknown_var stored = StoredReps();
  if (stored.IsEmpty()) {
    if (name.IsEmpty() || name == kDefault || !HasVirtualRep()) return 0;
    // While a part is not loaded, only the name of the chosen representation is known.
    const bool isChosen =
        name == KIVPrdRealPrivateServices::GetShapeNamePersistActivation(PrdOwnMainBagOf(this));
    if (isChosen) representation = KIVVirtualRep_var(MakeVirtualRep())->GetOther(name);
    return isChosen;
  }
  const KIVUnicodeString wanted = name == kDefault ? GetDefaultName() : name;

  int position = 1;
  while (position <= stored.Size() && NameOf(stored[position]) != wanted) ++position;
  if (position > stored.Size()) {
    // With the cache on, the name of a representation may be unknown until its document is loaded.
    // The first representation then stands in for the one that is wanted.
    const bool isNameless = wanted.IsEmpty() || (stored.Size() == 1 && NameOf(stored[1]).IsEmpty());
    const bool firstStandsIn = wanted == kDefault || (KIVPrdNewVisuMode() && isNameless);
    if (!fallback || !firstStandsIn) return 0;
    position = 1;
  }
  representation = stored[position];
  return position;
}

HRESULT KIVProductExt::IsAssociated(const KIVUnicodeString& name) {
  KIVIPrdRepresentation_var representation;
  return GetRep(name, representation, !KIVPrdDevelFlags::RepModification()) ? S_OK : E_FAIL;
}

// Changing the bag

KIVUnicodeString KIVProductExt::CheckName(const KIVUnicodeString& name) {
  if (!name.IsEmpty()) return name;
  const int size = GetSize();
  // A representation without a name can stand in for every name. No name would then seem free, and
  // the search ends at this bound.
  for (int number = size + 1;; ++number) {
    const KIVUnicodeString candidate(("Shape " + std::to_string(number)).c_str());
    const bool isFree = FAILED(IsAssociated(candidate)) || number > 2 * size;
    if (isFree && !PrdRepFormerlyNamed(candidate, this)) return candidate;
  }
}

KIVIPrdRepresentation_var KIVProductExt::GetAndSetRep(const KIVUnicodeString& name, bool& isNew) {
  KIVIPrdRepresentation_var representation;
  isNew = GetRep(name, representation, /*fallback=*/1) == 0;
  if (!isNew) return representation;

  const KIVISpecAttrAccess_var bag = MainBagFeature();
  if (!bag) return nullptr;
  const KIVISpecObject_var feature = KIVIAsmPiecesFactory_var(GetFeatContainer())->CreateRep(name);
  KIVIPrsRep_var(feature)->SetName(name);
  if (FAILED(bag->AppendSpecObject(kPrdKeys.PRDBAGREP_Reps, feature))) return nullptr;
  return feature;
}

void KIVProductExt::RecordRepChange() {
  // A refused change leaves only this record, which must not be a step of undo.
  const KIVSpecUpkeepScope noUndoStep;
  const KIVIProduct_var reference = GetReferenceProduct();
  PrdRecordForUndo<ShapesRecord>(reference, reference);
}

void KIVProductExt::FollowRepChange() {
  ShowAsOnOpenInAll(GetReferenceProduct());
  RecordRepChange();
}

void KIVProductExt::EndRepChange() {
  {
    const KIVNoLoadScope noLoad;
    PrdFindUpdateInputsAgain(GetReferenceProduct());
  }

  PrdDeclareListChange(MainBagFeature(), kPrdKeys.PRDBAGREP_Reps);
  KeepDefaultRep();
  FollowRepChange();
}

/// Makes the first representation the default one, unless there is a default already.
void KIVProductExt::KeepDefaultRep() {
  // An instance uses the default representation of its reference, and a part stores none.
  const KIVBaseUnknown_var bag = MainBagFeature();
  const bool keepsOne = SUCCEEDED(IsReference()) && !KIVPrdIsAProductFromKIVPart(this);
  if (!keepsOne || GetStoredDefaultRep(bag)) return;
  const KIVListValKIVBaseUnknown_var stored = StoredReps();
  if (!stored.IsEmpty()) (void)KIVIProductRep_var(bag)->SetDefaultRep(NameOf(stored[1]));
}

KIVIProductRep_var KIVProductExt::BagOfAllInstances() {
  if (SUCCEEDED(IsReference())) return nullptr;
  const KIVIProduct_var reference = PrdLoadedReferenceOf(this);
  return reference != this ? KIVIProductRep_var(reference) : nullptr;
}

HRESULT KIVProductExt::AddShape(const _SEQUENCE_octet& link, const KIVUnicodeString& name) {
  if (const KIVIProductRep_var all = BagOfAllInstances()) return all->AddShape(link, name);
  RecordRepChange();
  bool isNew = false;
  const KIVIPrsRep_var representation(GetAndSetRep(CheckName(name), isNew));
  if (!representation) return E_FAIL;
  const HRESULT result = HasLink(representation, link) ? S_OK : representation->AddLink(link);
  if (FAILED(result) && isNew) KIVISpecObject_var(representation)->remove(0);
  EndRepChange();
  return result;
}

HRESULT KIVProductExt::AddShape(KIVILinkableObject_var& shape, const KIVUnicodeString& type,
                                const KIVUnicodeString& path, const KIVUnicodeString& name,
                                unsigned char force) {
  if (!shape && path.IsEmpty()) return E_INVALIDARG;
  if (const KIVIProductRep_var all = BagOfAllInstances()) {
    return all->AddShape(shape, type, path, name, force);
  }
  RecordRepChange();
  bool isNew = false;
  const KIVIPrdRepresentation_var representation = GetAndSetRep(CheckName(name), isNew);
  if (!representation) return E_FAIL;

  HRESULT result = E_FAIL;
  if (isNew || force) {
    const bool isThere = PrdShapesOf(representation, IID_KIVILinkableObject).Locate(shape) != 0;
    if (KIVPrdRealPrivateServices::CyclicityTestForShapeActivation(this, representation)) {
      (void)RemoveAllActiveReps();
    }
    result = isThere ? S_OK : KIVIPrsRep_var(representation)->AddShape(shape, type, path);
  }
  if (isNew && FAILED(result)) {
    KIVISpecObject_var(representation)->remove(0);
  } else if (const KIVIPDMLog_var log{PrdDocumentOf(representation)}; log && isNew) {
    (void)log->LogCreation(representation.GetComponent());
  }
  EndRepChange();
  return result;
}

/// Call it when a representation has given up `name`. Another one may have had that name earlier,
/// and must no longer be found by paths that contain the name.
void KIVProductExt::ForgetFormerName(const KIVUnicodeString& name) {
  KIVISpecAttrKey* const names = kPrdKeys.PRDREP_FormerNames;
  for (const KIVISpecAttrAccess_var representation : StoredReps()) {
    for (int i = representation ? representation->GetListSize(names) : 0; i >= 1; --i) {
      if (representation->GetString(names, i) == name) {
        (void)representation->RemoveElement(names, i);
      }
    }
  }
}

/// Call it before the representation `removed` is removed while a scene is open. Records for undo
/// what the product itself shows, when the user has chosen `removed` there: the undo record of the
/// scene only has what the scene shows.
void KIVProductExt::RecordChoiceBehindScene(const KIVUnicodeString& removed) {
  const KIVScopedValue<bool> itself(m_isBehindScene, true);
  if (!m_isChosen || FAILED(IsActive(removed))) return;
  PrdRecordForUndo<KIVPrdVisuModification>(this, this, GetShownShapes());
}

HRESULT KIVProductExt::RemoveShape(const KIVUnicodeString& name) {
  (void)PrdLoadedReferenceOf(this);
  KIVIPrdRepresentation_var representation;
  // In files of older versions a representation can really be called "Default".
  int position = TakeList(ListShapeRep()).Locate(name);
  if (position > 0) {
    representation = StoredReps()[position];
  } else {
    position = GetRep(name, representation, /*fallback=*/1);
  }
  if (position == 0) return E_FAIL;
  if (KIVSpecCopies::IsCopy(KIVISpecObject_var(representation))) {
    if (const KIVIProductRep_var all = BagOfAllInstances()) {
      return all->RemoveShape(NameOf(representation));
    }
  }
  RecordRepChange();
  if (const KIVIPDMLog_var log{PrdDocumentOf(representation)}) {
    (void)log->LogRemoval(representation.GetComponent());
  }
  const KIVISpecAttrAccess_var bag = MainBagFeature();
  const KIVUnicodeString removedName = NameOf(representation);
  std::vector<std::pair<KIVProductExt_var, KIVListValKIVUnicodeString>> shownIn;
  PrdForEachInstance(this, [&](const KIVBaseUnknown_var& instance) {
    auto product = Of(instance);
    if (!product) return;
    const bool isOfScene = product->HasChoiceOfScene();
    if (isOfScene) product->RecordChoiceBehindScene(removedName);
    const bool keepsChoice = isOfScene || product->m_isChosen;
    if (!keepsChoice || FAILED(product->IsActive(removedName))) return;
    const KIVScopedValue<bool> itself(product->m_isBehindScene, !isOfScene);
    KIVListValKIVUnicodeString shown;
    (void)product->ListActiveRepLinksNames(shown);
    // The user has removed the representation that is shown. So this does not ask, as
    // SetActiveShapeRep would, whether the user may choose another one.
    (void)product->SetActiveShapeRepOnElement("", /*redraw=*/1, KIVRep3D, 1, /*persist=*/0);
    shownIn.emplace_back(std::move(product), std::move(shown));
  });
  const HRESULT result = bag->RemoveElement(kPrdKeys.PRDBAGREP_Reps, position);
  if (SUCCEEDED(result)) {
    ForgetFormerName(removedName);
    PrdBreakRepInPaths(this, removedName);
    if (GetDefaultName() == name) (void)bag->Unset(kPrdKeys.PRDBAGREP_DftRep);
    PrdDeclareListChange(bag, kPrdKeys.PRDBAGREP_DftRep);
    EndRepChange();
  }
  for (auto& [product, shown] : shownIn) {
    const KIVScopedValue<bool> itself(product->m_isBehindScene, !product->HasChoiceOfScene());
    if (SUCCEEDED(result)) shown.RemoveValue(removedName);
    // Shows the default representation, as a new window would. The user has not chosen to see
    // nothing.
    if (shown.IsEmpty()) shown.Append(kDefault);
    (void)product->SetActiveShapeRepOnElement(shown[1], /*redraw=*/1, KIVRep3D, 1, /*persist=*/0);
    for (int i = 2; i <= shown.Size(); ++i) (void)product->ActivateRepLink(shown[i], 0);
  }
  return result;
}

HRESULT KIVProductExt::SetDefaultRep(const KIVUnicodeString& name) {
  return SetDefaultRep(name, KIVRep3D, 1);
}

HRESULT KIVProductExt::Rename(const KIVUnicodeString& oldName, const KIVUnicodeString& newName) {
  (void)PrdLoadedReferenceOf(this);
  KIVIPrdRepresentation_var representation;
  if (GetRep(oldName, representation, /*fallback=*/1) == 0) return E_FAIL;
  const KIVUnicodeString former = NameOf(representation);
  if (newName == former) return S_OK;
  if (newName.IsEmpty() || newName == kDefault || newName == "Any") {
    return PrdRefuse("ProductERR_830", {newName});
  }
  if (KIVSpecCopies::IsCopy(KIVISpecObject_var(representation))) {
    if (const KIVIProductRep_var all = BagOfAllInstances()) return all->Rename(former, newName);
  }
  if (TakeList(ListShapeRep()).Locate(newName)) {
    return PrdRefuse("ProductERR_834", {newName, GetPartNumber()});
  }

  // A renamed representation stays default and active, since these are stored as features. But the
  // choice for the next open is stored by name.
  RecordRepChange();
  KIVIPrsRep_var(representation)->SetName(newName);
  PrdRedrawNodes(representation);
  PrdRecordForUndo<KIVRenamePubModification>(representation, representation);
  PrdRenameRepInPaths(GetReferenceProduct(), former, newName);
  if (former.IsEmpty()) return S_OK;
  ForgetFormerName(former);
  (void)KIVISpecAttrAccess_var(representation)->AppendString(kPrdKeys.PRDREP_FormerNames, former);
  PrdForEachInstance(MainBagFeature(), [&](const KIVISpecAttrAccess_var& bag) {
    if (KIVPrdRealPrivateServices::GetShapeNamePersistActivation(bag) == former) {
      (void)KIVPrdRealPrivateServices::SetShapeNamePersistActivation(bag, newName);
    }
  });
  FollowRepChange();
  return S_OK;
}

HRESULT KIVProductExt::SwapActiveShapeRep(KIVListValKIVBaseUnknown_var*& in,
                                          KIVListValKIVBaseUnknown_var*& out, int mode,
                                          unsigned char flag) {
  for (const KIVIPrdRepresentation_var representation : StoredReps()) {
    if (!representation) continue;
    (void)(in ? representation->SwapShape(ToRepMode(mode), in, out, flag)
              : representation->SwapShape(ToRepMode(mode)));
  }
  return S_OK;
}

HRESULT KIVProductExt::SwapActiveShapeRep(int mode) {
  KIVListValKIVBaseUnknown_var* none = nullptr;
  return SwapActiveShapeRep(none, none, mode, 0);
}

// The active representations

KIVITransientModel_var KIVProductExt::TransientModel() {
  return m_isBehindScene ? nullptr : SceneOf(GetImpl());
}

KIVListValKIVBaseUnknown_var KIVProductExt::ActiveReps() {
  const KIVITransientModel_var scene = TransientModel();
  KIVListValKIVBaseUnknown_var ofScene;
  if (scene && SUCCEEDED(scene->ListActiveReps(GetImpl(), ofScene))) return ofScene;
  return m_activeReps;
}

KIVBaseUnknown_var KIVProductExt::FirstActiveRep() {
  return TransientModel() ? PrdFirstOf(ActiveReps()) : PrdFirstOf(m_activeReps);
}

HRESULT KIVProductExt::AddActiveRep(const KIVIPrdRepresentation_var& representation) {
  if (const KIVITransientModel_var scene = TransientModel()) {
    KIVListValKIVBaseUnknown_var active;
    (void)scene->ListActiveReps(GetImpl(), active);
    return active.Locate(representation) ? S_FALSE : scene->AddActiveRep(GetImpl(), representation);
  }
  if (m_activeReps.Locate(representation)) return S_FALSE;
  const KIVBaseUnknown_var added(representation);
  if (added.Get() != m_virtualRep) KIVSpecCopies::SingleOut(KIVISpecObject_var(this));
  m_activeReps.Append(added);
  SetChosen(m_activeReps.Size() > 1);
  m_hasPutOffShapes = false;
  return S_OK;
}

HRESULT KIVProductExt::RemoveAllActiveReps() {
  if (const KIVITransientModel_var scene = TransientModel()) {
    return scene->RemoveAllActiveReps(GetImpl());
  }
  m_activeReps.RemoveAll();
  return S_OK;
}

HRESULT KIVProductExt::SetActiveRep(const KIVUnicodeString& name) {
  if (name.IsEmpty()) return RemoveAllActiveReps();
  LeaveOtherReps();
  if (name == kDefault) return Activate(DefaultRepIn(PrdMainBagToRead(this)));
  KIVIPrdRepresentation_var representation;
  GetRep(name, representation, /*fallback=*/1);
  const HRESULT result = Activate(representation);
  const bool isOther = SUCCEEDED(result) && representation != RepOnOpen(PrdMainBagToRead(this));
  if (isOther && !TransientModel()) SetChosen(true);
  return result;
}

bool KIVProductExt::HasStoredChoice(const KIVBaseUnknown* bag) const {
  return OwnsBag(bag) && KIVPrdRealPrivateServices::IsActivationStatePersistent(bag);
}

KIVIPrdRepresentation_var KIVProductExt::RepOnOpen(const KIVBaseUnknown_var& bag) {
  if (!HasStoredChoice(bag)) return DefaultRepIn(bag);
  const KIVUnicodeString chosen = PrdChosenRepName(Self(), bag);
  KIVIPrdRepresentation_var representation;
  // The chosen representation may have been removed while this document was closed.
  const bool isThere = chosen.IsEmpty() || GetRep(chosen, representation, /*fallback=*/1);
  return isThere ? representation : DefaultRepIn(bag);
}

void KIVProductExt::LeaveOtherReps() {
  if (m_activeReps.IsEmpty() && !TransientModel()) return;  // nothing is active
  const bool allowsSeveral = KIVPrdDevelFlags::MultiActivation() ||
                             KIVPSCmdAvailabilityService::IsValidProdForMultiRep(this);
  if (!allowsSeveral) (void)RemoveAllActiveReps();
}

HRESULT KIVProductExt::Activate(const KIVIPrdRepresentation_var& representation) {
  if (!representation) return PrdFailure();

  if (KIVPrdRealPrivateServices::CyclicityTestForShapeActivation(Self(), representation)) {
    RecordShapeStatus(PrdShapeInactive);
    return PrdRefuse("ProductERR_37");
  }
  return AddActiveRep(representation);
}

HRESULT KIVProductExt::GetActiveRep(KIVIPrdRepresentation_var& representation) {
  TurnFromPictureToPart();
  representation = FirstActiveRep();
  return representation ? S_OK : E_FAIL;
}

HRESULT KIVProductExt::GetActiveName(KIVUnicodeString& name) {
  KIVIPrdRepresentation_var representation;
  const HRESULT result = GetActiveRep(representation);
  name = NameOf(representation);
  return result;
}

KIVUnicodeString KIVProductExt::GetActiveName() {
  KIVUnicodeString name;
  (void)GetActiveName(name);
  return name;
}

HRESULT KIVProductExt::IsActive(const KIVUnicodeString& name) {
  TurnFromPictureToPart();
  for (const KIVBaseUnknown_var& active : ActiveReps()) {
    if (NameOf(active) == name) return S_OK;
  }
  return E_FAIL;
}
