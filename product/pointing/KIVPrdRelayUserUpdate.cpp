#include "product/pointing/KIVPrdRelayUserUpdate.h"

#include <memory>
#include <utility>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecCopies.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/feature/KIVSpecStructure.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/feature/KIVSpecUpdate.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/system/KIVDownCast.h"
#include "platform/system/KIVSessionState.h"
#include "product/interfaces/KIVIMovable.h"
#include "product/interfaces/KIVIPrdPointingProperties.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIVirtualConnector.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVIVirtualLinkUpdateStamps.h"
#include "product/model/KIVPrdModelServices.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdWalks.h"
#include "product/pointing/KIVPrdUndoUpdateCache.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

constexpr int kUnknownStamp = -1;
constexpr int kUpdateAction = 1;

/// The attribute with the stamps. Each type of feature has a key of its own for it, and features of
/// older versions have none.
const KIVUnicodeString kStampsAttribute = "_ModifiersTS";

struct UpdateTest {
  bool isOn = true;
};

KIVISpecAttribute_var PositionOf(const KIVIProduct_var& product) {
  KIVISpecAttribute_var position;
  const HRESULT result = KIVPrdModelServices::GetObservablePositionAttr(product, position.Out());
  return SUCCEEDED(result) ? position : nullptr;
}

bool StillHasStamp(const KIVISpecAttribute_var& position, int known) {
  if (known == kUnknownStamp) return true;
  if (position->GetStamp() != known) return false;

  // No move was ever recorded, which says little about a product with a position of its own.
  return known != 0 || !KIVPrdDevelFlags::RattrapNullUpdateStamp() ||
         KIVSpecIsLocalValue(position->GetHolder(), position->GetKey()) != S_OK;
}

/// The feature that is watched for a relay: the reference of a product, or any other object itself.
KIVBaseUnknown_var InputOf(const KIVBaseUnknown_var& relay) {
  const KIVIProduct_var product(relay);
  return product ? KIVBaseUnknown_var(product->GetReferenceProduct()) : relay;
}

/// Updates the references of a copy before the copy. In the other order, the update of a reference
/// would put the users of the copy out of date again.
void UpdateFromElementOn(const KIVISpecObject_var& feature, const KIVBaseUnknown_var& domain) {
  const KIVISpecObject_var element =
      KIVSpecCopies::IsCopy(feature) ? feature->GetReference() : nullptr;
  if (element) UpdateFromElementOn(element, domain);
  feature->Update(domain);
}

bool IsVirtualConnector(const KIVBaseUnknown_var& relay) {
  return relay && relay->Answers<KIVIVirtualConnector>();
}

}  // namespace

/// The answers of the derived class.
struct KIVPrdRelayUserUpdate::Dependencies {
  std::unique_ptr<KIVListValKIVBaseUnknown_var> modifiers;
  KIVBaseUnknown_var relay;
  HRESULT result = S_OK;
  bool isRelayCounted = false;
  bool isTargetSeen = false;  ///< Found while the stamps were collected.

  bool IsEmpty() const { return !relay && (!modifiers || modifiers->IsEmpty()); }

  /// An instance can move too.
  void CountRelayAsModifier() {
    if (std::exchange(isRelayCounted, true)) return;
    const KIVIProduct_var product(relay);
    if (modifiers && product && FAILED(product->IsReference())) modifiers->Append(relay);
  }
};

KIV_DEFINE_CLASS(KIVPrdRelayUserUpdate, KIVPrdSpecUpdateAdapter, KIVDataExtension)

// Test and update

unsigned char KIVPrdRelayUserUpdate::IsUpToDate(const KIVBaseUnknown_var& domain) {
  InitForUpdate();
  if (!KIVPrdSpecUpdateAdapter::IsUpToDate(domain)) return 0;
  if (m_isListSynchro || !KIVSessionState<UpdateTest>().isOn) return 1;
  const KIVSpecUpkeepScope noChange;  // the next question finds the same
  if (!std::exchange(m_hasToldUsers, true)) KIVSpecMarkObservers(this);
  return 0;
}

int KIVPrdRelayUserUpdate::Update(const KIVBaseUnknown_var& domain) {
  InitForUpdate();
  if (m_hasLostTarget) {
    KIVPrdRelayUserUpdate::IsUpToDate(domain);  // tells its users; a mark would make an undo step
    return 0;
  }
  UpdateRelay(domain);
  const int result = KIVPrdSpecUpdateAdapter::Update(domain);
  Dependencies present = AskDependencies();
  KeepStamps(present);
  return result;
}

void KIVPrdRelayUserUpdate::KeepStamps(Dependencies& dependencies) {
  m_isListSynchro = true;
  m_hasToldUsers = false;
  KIVRawCollint present = CollectStamps(dependencies);
  KIVRawCollint stored;
  const HRESULT read = GetStamps(stored, 1);
  if (dependencies.result != S_OK) {
    // Some modifiers are not loaded. They keep their old stamps, which are compared when they are
    // loaded again.
    for (int i = 1; i <= stored.Size(); ++i) {
      if (i > present.Size()) present.Append(stored[i]);
      if (present[i] == kUnknownStamp) present[i] = stored[i];
    }
    m_isPartlyAway = true;
  }
  if (SUCCEEDED(read) && !present.IsEmpty() && present != stored) (void)SetStamps(present);
}

void KIVPrdRelayUserUpdate::SetUpdTest() { KIVSessionState<UpdateTest>().isOn = true; }

void KIVPrdRelayUserUpdate::UnsetUpdTest() { KIVSessionState<UpdateTest>().isOn = false; }

/// Comes before the feature's own update, which an input updated later would put out of date.
void KIVPrdRelayUserUpdate::UpdateRelay(const KIVBaseUnknown_var& domain) {
  if (m_isAtRelay) return;  // the relay's update has led back here
  const KIVScopedValue updating(m_isAtRelay, true);
  const KIVBaseUnknown_var relay = AskDependencies().relay;
  if (IsVirtualConnector(relay) || LeavesRelayAlone()) return;
  if (const KIVISpecObject_var input = InputOf(relay)) UpdateFromElementOn(input, domain);
}

/// The stamps to store. The result is S_FALSE when some are out of reach.
KIVRawCollint KIVPrdRelayUserUpdate::CollectStamps(Dependencies& dependencies) {
  KIVRawCollint stamps;
  // the feature was updated for another reason than its target
  if (FAILED(dependencies.result)) return stamps;
  dependencies.CountRelayAsModifier();
  if (dependencies.modifiers) {
    for (const KIVBaseUnknown_var& modifier : *dependencies.modifiers) {
      int stamp = kUnknownStamp;
      const HRESULT found = GetRelayStamp(modifier, stamp);
      if (SUCCEEDED(found)) stamps.Append(stamp);
      if (found == S_FALSE && FAILED(KIVIProduct_var(modifier)->IsReference())) {
        dependencies.result = S_FALSE;
      }
    }
  }
  if (IsVirtualConnector(dependencies.relay)) return stamps;
  const KIVISpecObject_var input = InputOf(dependencies.relay);
  dependencies.isTargetSeen = input && TargetOf(input) == Target::Seen;
  if (dependencies.isTargetSeen) {
    stamps.Append(input->GetUpdateStamp());
  } else if (input || KIVIProduct_var(dependencies.relay)) {
    dependencies.result = S_FALSE;
    // the lower publication or connector cannot reach its own target
    if (input) stamps.RemoveAll();
  }
  return stamps;
}

/// Whether the feature has seen the last change of its target. A publication can point at another
/// publication. While the final target is not loaded, such a publication can be up to date although
/// its users have missed a change.
KIVPrdRelayUserUpdate::Target KIVPrdRelayUserUpdate::TargetOf(const KIVISpecObject_var& relay) {
  const KIVIPrsLateDependencies_var watcher = relay;
  auto* const lower = KIVDownCast<KIVPrdRelayUserUpdate>(watcher.Get());
  if (!lower || lower->m_isAtRelay) return Target::Seen;
  const KIVScopedValue there(lower->m_isAtRelay, true);
  const Dependencies dependencies = lower->AskDependencies();
  if (FAILED(dependencies.result)) return lower->HasLostTarget() ? Target::Lost : Target::Away;
  return IsVirtualConnector(dependencies.relay) ? Target::Seen
                                                : TargetOf(InputOf(dependencies.relay));
}

bool KIVPrdRelayUserUpdate::LeavesRelayAlone() {
  const KIVIPrdPointingProperties_var properties(this);
  unsigned value = 0;
  return properties &&
         SUCCEEDED(properties->GetPointingProperties(PrdPointingLeaveTarget, value)) &&
         (value & PrdPointingLeaveTarget) != 0;
}

// Stamps

HRESULT KIVPrdRelayUserUpdate::GetStamps(KIVRawCollint& stamps, int create) {
  const bool hasAttribute = KIVSpecStructure::ReadIntegers(this, kStampsAttribute, stamps);
  return hasAttribute || !create || AddAttribute(kStampsAttribute, tk_list, tk_integer, KIVAttrIn)
             ? S_OK
             : E_FAIL;
}

HRESULT KIVPrdRelayUserUpdate::SetStamps(const KIVRawCollint& stamps) {
  const KIVISpecAttrAccess_var attributes(this);
  KIVISpecAttrKey* const key = attributes->GetAttrKey(kStampsAttribute);
  return key ? attributes->SetIntegerList(key, &stamps) : S_OK;
}

HRESULT KIVPrdRelayUserUpdate::GetRelayStamp(KIVBaseUnknown* product, int& stamp) {
  stamp = kUnknownStamp;
  const KIVIProduct_var modifier(product);
  if (!modifier) return E_INVALIDARG;
  const KIVISpecAttribute_var position = PositionOf(modifier);
  if (!position) return S_FALSE;

  // In files of older versions, positions have no stamp. Writing the position again gives it one.
  if (position->GetStamp() == 0 && KIVPrdDevelFlags::UpdatePositionTS()) {
    const KIVIMovable_var movable(modifier);
    (void)movable->SetPosition(movable->GetPosition(nullptr), nullptr);
  }
  stamp = position->GetStamp();
  return S_OK;
}

// Watching

void KIVPrdRelayUserUpdate::InitForUpdate() {
  m_isReliedOn = true;
  const std::uint64_t replays = KIVSpecCountReplays();
  const bool isReplayed = std::exchange(m_seenReplays, replays) != replays;
  if (!m_isUpdInited || m_isPartlyAway || m_hasLostTarget || isReplayed) {
    const bool isCompared = StartWatch(AskDependencies());
    if (!isCompared || !m_isListSynchro || !std::exchange(m_hasToldUsers, false)) return;
    if (isReplayed || KIVSpecGetUndoRedoMode() != 0) return;
    const KIVSpecUpkeepScope noChange;
    SetUpToDate(0);  // an undo brings the lost target back; any other target may have other stamps
  }
}

bool KIVPrdRelayUserUpdate::StartWatch(Dependencies dependencies) {
  const PrdPathWalk walk(this);
  const bool canCompare = SUCCEEDED(dependencies.result);
  m_hasLostTarget = !canCompare && HasLostTarget();
  if (canCompare) {
    ManageUpdate(std::move(dependencies));
  } else {
    m_isListSynchro = !m_hasLostTarget;  // nothing to compare with; the next test asks again
  }
  return canCompare;
}

void KIVPrdRelayUserUpdate::ResetForUpdate() {
  KIVSpecRemoveAllINs(this);
  m_isUpdInited = false;
}

void KIVPrdRelayUserUpdate::RenewWatch() {
  if (!m_isUpdInited) return;
  ReinitOnSoft();
}

void KIVPrdRelayUserUpdate::WatchAgain() {
  if (!m_isReliedOn) return;
  ResetForUpdate();  // the watched products may have been replaced
  // objects that use this one may have been updated meanwhile
  if (!IsUpToDate(nullptr)) KIVSpecMarkObservers(this);
}

void KIVPrdRelayUserUpdate::LetCopiesWatchAgain(const KIVISpecObject_var& feature) {
  if (!feature || feature->GetNumberOfInstances() == 0) return;
  PrdForEachInstance(feature, [&](const KIVBaseUnknown_var& each) {
    if (each == feature) return;
    const KIVPrdRelayUserUpdate_var watcher = KIVIPrsLateDependencies_var::Existing(each);
    if (watcher) watcher->WatchAgain();
  });
}

bool KIVPrdRelayUserUpdate::KnowsTarget() {
  KIVRawCollint known;
  (void)GetStamps(known, 0);
  return !known.IsEmpty();
}

void KIVPrdRelayUserUpdate::WatchFirst() {
  m_isReliedOn = true;
  m_seenReplays = KIVSpecCountReplays();
  Dependencies present = AskDependencies();
  KeepStamps(present);
  StartWatch(std::move(present));
}

void KIVPrdRelayUserUpdate::TellOutOfDate() {
  SetUpToDate(0);
  KIVSpecMarkObservers(this);
}

void KIVPrdRelayUserUpdate::ReinitOnRigid() {
  ReinitOnSoft();
  SetUpToDate(0);
}

void KIVPrdRelayUserUpdate::ReinitOnSoft() {
  ResetForUpdate();
  InitForUpdate();
}

void KIVPrdRelayUserUpdate::ResetUpdateCache(int initialised) { m_isUpdInited = initialised; }

HRESULT KIVPrdRelayUserUpdate::GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers,
                                              KIVBaseUnknown_var& relay, int& index) {
  GetModifiers(modifiers, relay, index);
  return S_OK;
}

HRESULT KIVPrdRelayUserUpdate::BindToRelay(KIVBaseUnknown* product, int knownStamp,
                                           unsigned char bind, unsigned char& matched,
                                           unsigned char& bound) {
  matched = 0;
  bound = 1;
  const KIVIProduct_var modifier(product);
  if (!modifier) return E_INVALIDARG;

  const KIVISpecAttribute_var position = PositionOf(modifier);
  if (!position) {
    matched = 1;
    bound = SUCCEEDED(modifier->IsReference());
  } else if (bind) {
    matched = StillHasStamp(position, knownStamp);
    // Watch the attribute of the modifier itself, even while it inherits its position. Writing the
    // inherited position also notifies this attribute, and the modifier may get a position of its
    // own later.
    const bool isInherited = KIVSpecStructure::FatherOf(position->GetHolder()) != modifier;
    KIVISpecAttribute_var own;
    if (isInherited) (void)KIVPrdModelServices::GetPositionAttr(modifier, own.Out());
    const KIVISpecAttribute_var& watched = own ? own : position;
    (void)KIVSpecAddINAttribute(this, watched->GetHolder(), watched->GetKey());
  } else {
    (void)KIVPrdModelServices::RemoveOldObservablePositionAttr(modifier, this);
  }
  return S_OK;
}

KIVPrdRelayUserUpdate::Dependencies KIVPrdRelayUserUpdate::AskDependencies() {
  const PrdPathWalk walk(this);
  KIVListValKIVBaseUnknown_var* modifiers = nullptr;
  Dependencies dependencies;
  int index = 0;
  dependencies.result = GetModifiersHR(modifiers, dependencies.relay, index);
  dependencies.modifiers.reset(modifiers);
  return dependencies;
}

void KIVPrdRelayUserUpdate::ManageUpdate(Dependencies dependencies) {
  KIVRawCollint known;
  (void)GetStamps(known, 0);  // fails only to create
  m_isListSynchro = true;
  if (known.IsEmpty() && dependencies.IsEmpty()) return MarkWatching();

  dependencies.CountRelayAsModifier();
  bool isComplete = dependencies.modifiers && WatchModifiers(*dependencies.modifiers, known);
  if (dependencies.relay) isComplete &= WatchRelay(dependencies, known);
  if (isComplete) MarkWatching();
}

// This and the next compare with the known stamps on their way, and answer false when something is
// out of reach.
bool KIVPrdRelayUserUpdate::WatchModifiers(const KIVListValKIVBaseUnknown_var& modifiers,
                                           const KIVRawCollint& known) {
  bool allBound = true;
  for (int i = 1; i <= modifiers.Size(); ++i) {
    const int stamp = i <= known.Size() ? known[i] : kUnknownStamp;
    unsigned char matched = 0, bound = 1;
    const HRESULT result = BindToRelay(modifiers[i], stamp, /*bind=*/1, matched, bound);
    if (FAILED(result) || !matched) m_isListSynchro = false;
    if (!bound) allBound = false;
  }
  return allBound;
}

bool KIVPrdRelayUserUpdate::WatchRelay(const Dependencies& dependencies,
                                       const KIVRawCollint& known) {
  const KIVBaseUnknown_var& relay = dependencies.relay;
  if (IsVirtualConnector(relay)) {
    const KIVIVirtualLink_var link(this);
    KIVPrsVirtualLinkState state = KIVVirtualLinkNoPath;
    if (link && (FAILED(link->GetState(state)) || state != KIVVirtualLinkResolved)) {
      m_isListSynchro = false;
    }
    return true;
  }

  if (!relay->Answers<KIVISpecObject>()) return true;
  const KIVISpecObject_var input = InputOf(relay);
  if (!input) return false;
  const Target target = dependencies.isTargetSeen ? Target::Seen : TargetOf(input);
  // Ask IsUpToDate before registering. The first question can put the observers of `input` out of
  // date, and an undo would not take that back.
  const bool isInputUpToDate = target == Target::Seen && input->IsUpToDate();
  AddINObject(input);
  if (target == Target::Lost) {
    m_hasLostTarget = true;
    m_isListSynchro = false;
  }
  if (target != Target::Seen) return false;
  if (!isInputUpToDate || (!known.IsEmpty() && known[known.Size()] != input->GetUpdateStamp())) {
    m_isListSynchro = false;
  }
  return true;
}

/// Notes that the feature watches its modifiers. An undo ends the watch, since it may remove one of
/// them. The feature then starts again.
void KIVPrdRelayUserUpdate::MarkWatching() {
  if (!m_isUpdInited) {
    const KIVSpecUpkeepScope noUndoStep;  // a question may start it
    PrdRecordForUndo<KIVPrdUndoUpdateCache>(this, this);
  }
  m_isUpdInited = true;
  m_isPartlyAway = false;
}

unsigned char KIVPrdRelayUserUpdate::GetUpdInited() { return m_isUpdInited; }

void KIVPrdRelayUserUpdate::SetUpdInited(unsigned char on) { m_isUpdInited = on; }

unsigned char KIVPrdRelayUserUpdate::GetListSynchro() { return m_isListSynchro; }

void KIVPrdRelayUserUpdate::SetListSynchro(unsigned char on) { m_isListSynchro = on; }

// KIVIPrsLateDependencies

HRESULT KIVPrdRelayUserUpdate::GetDependencies(KIVListValKIVBaseUnknown_var*& modifiers,
                                               KIVBaseUnknown_var& relay, int action) {
  if (action != kUpdateAction) return E_FAIL;
  const Dependencies dependencies = AskDependencies();
  relay = dependencies.relay;
  if (dependencies.modifiers) {
    PrdListAt(modifiers).Append(*dependencies.modifiers);
  }
  return dependencies.result;
}

HRESULT KIVPrdRelayUserUpdate::GetCurrentDependenciesStamps(KIVListValKIVBaseUnknown_var* modifiers,
                                                            const KIVBaseUnknown_var& relay,
                                                            KIVRawCollint& stamps, int action) {
  if (action != kUpdateAction) return S_OK;
  for (int i = 1; modifiers && i <= modifiers->Size(); ++i) {
    const KIVIProduct_var product = (*modifiers)[i];
    const KIVISpecAttribute_var position = product ? PositionOf(product) : nullptr;
    if (position) stamps.Append(position->GetStamp());
  }
  if (const KIVISpecUpdate_var input = InputOf(relay)) stamps.Append(input->GetUpdateStamp());
  return S_OK;
}

HRESULT KIVPrdRelayUserUpdate::GetKnownDependenciesStamps(KIVRawCollint& stamps) {
  if (const HRESULT result = GetStamps(stamps, 0); FAILED(result)) return result;
  const KIVIVirtualLinkUpdateStamps_var link(this);
  int stamp = 0;
  if (link && SUCCEEDED(link->GetUpdateStamp(stamp)) && stamp != 0) stamps.Append(stamp);
  return S_OK;
}

HRESULT KIVPrdRelayUserUpdate::GetDependenciesStatus(KIVPrsLateDependenciesStatus& status) {
  status = !m_isUpdInited    ? PrsDepNotInitialised
           : m_isListSynchro ? PrsDepSynchronised
                             : PrsDepNotSynchronised;
  return S_OK;
}
