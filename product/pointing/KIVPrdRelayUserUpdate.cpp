#include "product/pointing/KIVPrdRelayUserUpdate.h"

#include <algorithm>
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
#include "product/events/KIVPrdSmallRecords.h"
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
#include "product/pointing/PrdMissingNames.h"
#include "product/settings/KIVPrdDevelFlags.h"

namespace {

constexpr int kUpdateAction = 1;

struct UpdateTest {
  bool isOn = true;
};

KIVISpecAttribute_var PositionOf(const KIVIProduct_var& product) {
  KIVISpecAttribute_var position;
  const HRESULT result = KIVPrdModelServices::GetObservablePositionAttr(product, position.Out());
  return SUCCEEDED(result) ? position : nullptr;
}

bool StillHasStamp(const KIVISpecAttribute_var& position, int known) {
  if (known == PrdStamp::kUnknown) return true;
  if (position->GetStamp() != known) return false;

  // Both stamps are 0: no move was recorded. Older versions recorded none, so a product that has a
  // position of its own may have moved.
  return known != 0 || !KIVPrdDevelFlags::RattrapNullUpdateStamp() ||
         KIVSpecIsLocalValue(position->GetHolder(), position->GetKey()) != S_OK;
}

/// The feature whose changes are watched for a relay. For a product this is its reference; a
/// publication or connector is watched itself.
KIVBaseUnknown_var InputOf(const KIVBaseUnknown_var& relay) {
  const KIVIProduct_var product(relay);
  return product ? KIVBaseUnknown_var(product->GetReferenceProduct()) : relay;
}

bool IsVirtualConnector(const KIVBaseUnknown_var& relay) {
  return relay && relay->Answers<KIVIVirtualConnector>();
}

}  // namespace

/// What a derived class answers to GetModifiersHR.
struct KIVPrdRelayUserUpdate::Dependencies {
  std::unique_ptr<KIVListValKIVBaseUnknown_var> modifiers;
  KIVBaseUnknown_var relay;
  HRESULT result = S_OK;
  bool isRelayCounted = false;
  bool isTargetSeen = false;  ///< CollectStamps has found that TargetOf(relay) is Target::Seen.

  bool IsEmpty() const { return !relay && (!modifiers || modifiers->IsEmpty()); }

  /// A relay that is an instance can move, like a modifier.
  void CountRelayAsModifier() {
    if (std::exchange(isRelayCounted, true)) return;
    const KIVIProduct_var product(relay);
    if (modifiers && product && FAILED(product->IsReference())) modifiers->Append(relay);
  }
};

/// Undo record: a KIVPrdRelayUserUpdate has started to watch its modifiers. An undo ends the watch,
/// and the feature starts again when it is asked next whether it is up to date.
class KIVPrdUndoUpdateCache final : public KIVPrdSmallRecord {
  KIV_CLASS(KIVPrdUndoUpdateCache)

 public:
  explicit KIVPrdUndoUpdateCache(KIVISpecObject_var feature) : m_feature(std::move(feature)) {}

  void Redo() override { SetWatching(true); }
  void Refuse() override { SetWatching(false); }
  KIVSpecStake GetStake() const override { return KIVSpecStake::News; }

 private:
  void SetWatching(bool watching) {
    if (const KIVPrdRelayUserUpdate_var watcher{m_feature}) watcher->ResetUpdateCache(watching);
  }

  const KIVISpecObject_var m_feature;
};

KIV_DEFINE_CLASS(KIVPrdUndoUpdateCache, KIVSpecModification, KIVImplementation)
KIV_DEFINE_CLASS(KIVPrdRelayUserUpdate, KIVPrdSpecUpdateAdapter, KIVDataExtension)

// Test and update

unsigned char KIVPrdRelayUserUpdate::IsUpToDate(const KIVBaseUnknown_var& domain) {
  InitForUpdate();
  if (!KIVPrdSpecUpdateAdapter::IsUpToDate(domain)) return 0;
  CheckState();
  if (GetListSynchro() || !KIVSessionState<UpdateTest>().isOn) return 1;
  // A question makes no step of undo. But the marks of the users are saved, since they may compare
  // nothing themselves after the next open.
  const KIVSpecUpkeepScope noUndoStep;
  if (!std::exchange(m_hasToldUsers, true)) KIVSpecMarkObservers(this);
  return 0;
}

void KIVPrdRelayUserUpdate::SetUpToDate(unsigned char upToDate) {
  // A copy whose reference is out of date gets no mark of its own. After an update of the
  // reference, only the stamps tell that a modifier of the copy has moved.
  if (!upToDate && KIVSpecCopies::IsCopy(this)) m_watch = std::min(m_watch, Watch::ToRenew);
  // A feature that was never updated has no stamps: the next open finds nothing to compare, and
  // knows the mark only from the file.
  const bool isFoundAgain = KIVSpecUpkeepScope::IsOpen() || !PrdSeenStamps::Of(this).IsEmpty();
  isFoundAgain ? KIVPrdSpecUpdateAdapter::SetUpToDate(upToDate)
               : KIVSpecObjectExt::SetUpToDate(upToDate);
}

int KIVPrdRelayUserUpdate::Update(const KIVBaseUnknown_var& domain) {
  InitForUpdate();
  if (m_target == Target::Lost) {
    // Tells the users of the feature. SetUpToDate(0) would too, but it makes an undo step.
    KIVPrdRelayUserUpdate::IsUpToDate(domain);
    return 0;
  }
  UpdateRelay(domain);
  const int former = GetUpdateStamp();
  const int result = KIVPrdSpecUpdateAdapter::Update(domain);
  Dependencies present = AskDependencies();
  KeepStamps(present, GetUpdateStamp() != former);
  return result;
}

void KIVPrdRelayUserUpdate::KeepStamps(Dependencies& dependencies, bool isNewResult) {
  SetListSynchro(1);
  PrdSeenStamps present = CollectStamps(dependencies);
  const PrdSeenStamps stored = PrdSeenStamps::Of(this);
  if (dependencies.result != S_OK) {
    // For modifiers that are not loaded, the old stamps stay. They are compared when the modifiers
    // are back.
    for (int i = 1; i <= stored.Size(); ++i) {
      if (i > present.Size()) present.Append(stored[i]);
      if (present[i].time == PrdStamp::kUnknown) present[i] = stored[i];
    }
    m_watch = std::min(m_watch, Watch::ToRenew);
  }
  // A copy without stamps of its own reads those of its reference, which lies in another file. That
  // file may not be saved, or another version of it may take its place. So a copy that gets a new
  // update stamp also stores the stamps of its modifiers.
  const bool isToStore = isNewResult || !present.Fit(stored);
  if (isToStore && !present.IsEmpty()) (void)present.StoreIn(this);
}

void KIVPrdRelayUserUpdate::SetUpdTest() { KIVSessionState<UpdateTest>().isOn = true; }

void KIVPrdRelayUserUpdate::UnsetUpdTest() { KIVSessionState<UpdateTest>().isOn = false; }

/// Updates the relay or, when that is an instance, its reference. Call it before the feature itself
/// is updated: an update of the relay after that would put the feature out of date again.
void KIVPrdRelayUserUpdate::UpdateRelay(const KIVBaseUnknown_var& domain) {
  if (m_isAtRelay) return;  // the update of the relay has led back here
  const KIVScopedValue updating(m_isAtRelay, true);
  const KIVBaseUnknown_var relay = AskDependencies().relay;
  if (IsVirtualConnector(relay) || LeavesRelayAlone()) return;
  if (const KIVISpecObject_var input = InputOf(relay)) UpdateFromElementOn(input, domain);
}

/// The present time stamps of the modifiers and the update stamp of the relay. When some cannot be
/// read, the result in `dependencies` becomes S_FALSE.
PrdSeenStamps KIVPrdRelayUserUpdate::CollectStamps(Dependencies& dependencies) {
  PrdSeenStamps stamps;
  if (FAILED(dependencies.result)) return stamps;  // the target is not loaded or has gone
  dependencies.CountRelayAsModifier();
  if (dependencies.modifiers) {
    for (const KIVBaseUnknown_var& modifier : *dependencies.modifiers) {
      int stamp = PrdStamp::kUnknown;
      const HRESULT found = GetRelayStamp(modifier, stamp);
      if (SUCCEEDED(found)) stamps.Append({stamp, PrdStamp::NumberOf(modifier)});
      if (found == S_FALSE && FAILED(KIVIProduct_var(modifier)->IsReference())) {
        dependencies.result = S_FALSE;
      }
    }
  }
  if (IsVirtualConnector(dependencies.relay)) return stamps;
  const KIVISpecObject_var input = InputOf(dependencies.relay);
  dependencies.isTargetSeen = input && TargetOf(input) == Target::Seen;
  if (dependencies.isTargetSeen) {
    stamps.Append(PrdStamp::OfUpdate(input));
  } else if (input || KIVIProduct_var(dependencies.relay)) {
    dependencies.result = S_FALSE;
    // The relay, such as a publication of another publication, does not reach its own target. The
    // empty list lets KeepStamps leave all stored stamps as they are. With new ones, a move that
    // the relay has missed would count as seen.
    if (input) stamps.RemoveAll();
  }
  return stamps;
}

/// A relay can be a publication of another publication, and so on. Tells whether the last of them
/// reaches its target, but not whether the target has changed (Target::Changed). A publication that
/// does not reach its target can be up to date although the target has changed.
KIVPrdRelayUserUpdate::Target KIVPrdRelayUserUpdate::TargetOf(const KIVISpecObject_var& relay) {
  const KIVIPrsLateDependencies_var watcher = relay;
  auto* const lower = KIVDownCast<KIVPrdRelayUserUpdate>(watcher.Get());
  if (!lower || lower->m_isAtRelay) return Target::Seen;
  if (!lower->HasTarget()) return Target::Lost;
  const KIVScopedValue there(lower->m_isAtRelay, true);
  const Dependencies dependencies = lower->AskDependencies();
  if (FAILED(dependencies.result)) return lower->HasLostTarget() ? Target::Lost : Target::Away;
  return IsVirtualConnector(dependencies.relay) ? Target::Seen
                                                : TargetOf(InputOf(dependencies.relay));
}

void KIVPrdRelayUserUpdate::UpdateFromElementOn(const KIVISpecObject_var& feature,
                                                const KIVBaseUnknown_var& domain) {
  if (KIVSpecCopies::IsCopy(feature)) {
    if (feature->IsUpToDate(domain)) return;
    if (const KIVISpecObject_var element = feature->GetReference()) {
      UpdateFromElementOn(element, domain);
    }
  }
  feature->Update(domain);
}

bool KIVPrdRelayUserUpdate::LeavesRelayAlone() {
  const KIVIPrdPointingProperties_var properties(this);
  unsigned value = 0;
  return properties &&
         SUCCEEDED(properties->GetPointingProperties(PrdPointingLeaveTarget, value)) &&
         (value & PrdPointingLeaveTarget) != 0;
}

// Stamps

HRESULT KIVPrdRelayUserUpdate::GetRelayStamp(KIVBaseUnknown* product, int& stamp) {
  stamp = PrdStamp::kUnknown;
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
  const std::uint64_t replays = KIVSpecCountReplays();
  const bool isReplayed = std::exchange(m_seenReplays, replays) != replays;
  if (m_watch == Watch::Complete && !isReplayed) return;
  ManageUpdate(AskDependencies());
  if (m_target != Target::Seen || !std::exchange(m_hasToldUsers, false)) return;
  // At an earlier question the stamps differed, or the target was lost. Now the stamps are equal.
  // After an undo, that means that the feature is up to date again. Otherwise this may be another
  // target that happens to have equal stamps, so the feature goes out of date.
  if (isReplayed || KIVSpecGetUndoRedoMode() != 0) return;
  const KIVSpecUpkeepScope noUndoStep;
  SetUpToDate(0);
}

void KIVPrdRelayUserUpdate::ManageUpdate(Dependencies dependencies) {
  const PrdPathWalk walk(this);
  const PrdSeenStamps known = PrdSeenStamps::Of(this);
  bool isComplete = SUCCEEDED(dependencies.result);
  m_target = isComplete ? Target::Seen : HasLostTarget() ? Target::Lost : Target::Away;
  if (isComplete && !(known.IsEmpty() && dependencies.IsEmpty())) {
    dependencies.CountRelayAsModifier();
    isComplete = dependencies.modifiers && WatchModifiers(*dependencies.modifiers, known);
    if (dependencies.relay) isComplete &= WatchRelay(dependencies, known);
  }
  if (!isComplete || m_target > Target::Changed) {
    m_watch = std::clamp(m_watch, Watch::Ended, Watch::ToRenew);
    return;
  }
  if (m_watch < Watch::ToRenew) {
    // An undo ends the watch, since it may remove a modifier. The next question starts it again.
    const KIVSpecUpkeepScope noUndoStep;  // IsUpToDate may start the watch
    PrdRecordForUndo<KIVPrdUndoUpdateCache>(this, this);
  }
  m_watch = Watch::Complete;
}

void KIVPrdRelayUserUpdate::ResetForUpdate() {
  KIVSpecRemoveAllINs(this);
  SetUpdInited(0);
}

void KIVPrdRelayUserUpdate::RenewWatch() {
  if (GetUpdInited()) ReinitOnSoft();
}

void KIVPrdRelayUserUpdate::WatchAgain() {
  if (m_watch == Watch::Never) return;
  ResetForUpdate();  // the new path may lead through other products
  // IsUpToDate tells the users of the feature only once, and they may have been updated since.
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

void KIVPrdRelayUserUpdate::WatchFirst() {
  m_seenReplays = KIVSpecCountReplays();
  Dependencies present = AskDependencies();
  KeepStamps(present, false);
  ManageUpdate(std::move(present));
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

void KIVPrdRelayUserUpdate::ResetUpdateCache(int initialised) { SetUpdInited(initialised); }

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

// WatchModifiers and WatchRelay also compare the present stamps with the `known` ones, and set
// m_target when they differ. They answer false when something is not loaded.
bool KIVPrdRelayUserUpdate::WatchModifiers(const KIVListValKIVBaseUnknown_var& modifiers,
                                           const PrdSeenStamps& known) {
  bool allBound = true;
  for (int i = 1; i <= modifiers.Size(); ++i) {
    const PrdStamp seen = i <= known.Size() ? known[i] : PrdStamp();
    unsigned char matched = 0, bound = 1;
    const HRESULT result = BindToRelay(modifiers[i], seen.time, /*bind=*/1, matched, bound);
    const bool isSame = matched && seen.IsOf(PrdStamp::NumberOf(modifiers[i]));
    if (FAILED(result) || !isSame) m_target = Target::Changed;
    if (!bound) allBound = false;
  }
  return allBound;
}

bool KIVPrdRelayUserUpdate::WatchRelay(const Dependencies& dependencies,
                                       const PrdSeenStamps& known) {
  const KIVBaseUnknown_var& relay = dependencies.relay;
  if (IsVirtualConnector(relay)) {
    const KIVIVirtualLink_var link(this);
    KIVPrsVirtualLinkState state = KIVVirtualLinkNoPath;
    if (link && (FAILED(link->GetState(state)) || state != KIVVirtualLinkResolved)) {
      m_target = Target::Changed;
    }
    return true;
  }

  if (!relay->Answers<KIVISpecObject>()) return true;
  const KIVISpecObject_var input = InputOf(relay);
  if (!input) return false;
  const Target target = dependencies.isTargetSeen ? Target::Seen : TargetOf(input);
  // Ask IsUpToDate before AddINObject makes this feature an observer of `input`. The first call of
  // IsUpToDate can mark all observers as out of date, and no undo would take the marks back.
  const bool isInputUpToDate = target == Target::Seen && input->IsUpToDate();
  AddINObject(input);
  if (target == Target::Lost) m_target = Target::Lost;
  if (target != Target::Seen) return false;
  const bool isSame = known.IsEmpty() || known[known.Size()].Fits(PrdStamp::OfUpdate(input));
  if (!isInputUpToDate || !isSame) m_target = Target::Changed;
  return true;
}

unsigned char KIVPrdRelayUserUpdate::GetUpdInited() { return m_watch >= Watch::ToRenew; }

void KIVPrdRelayUserUpdate::SetUpdInited(unsigned char on) {
  m_watch = on ? Watch::ToRenew : std::min(m_watch, Watch::Ended);
}

unsigned char KIVPrdRelayUserUpdate::GetListSynchro() {
  return m_target == Target::Seen || m_target == Target::Away;
}

void KIVPrdRelayUserUpdate::SetListSynchro(unsigned char on) {
  m_target = on ? Target::Seen : Target::Changed;
  if (on) m_hasToldUsers = false;
}

void KIVPrdRelayUserUpdate::CheckState() const {
#ifndef NDEBUG
  KIV_ASSERT(m_watch != Watch::Never || m_target == Target::Seen);
  KIV_ASSERT(m_watch != Watch::Complete || m_target <= Target::Changed);
  KIV_ASSERT(m_target != Target::Seen || !m_hasToldUsers);
#endif
}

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
  stamps = PrdSeenStamps::Of(this).Times();
  const KIVIVirtualLinkUpdateStamps_var link(this);
  int stamp = 0;
  if (link && SUCCEEDED(link->GetUpdateStamp(stamp)) && stamp != 0) stamps.Append(stamp);
  return S_OK;
}

HRESULT KIVPrdRelayUserUpdate::GetDependenciesStatus(KIVPrsLateDependenciesStatus& status) {
  status = !GetUpdInited()    ? PrsDepNotInitialised
           : GetListSynchro() ? PrsDepSynchronised
                              : PrsDepNotSynchronised;
  return S_OK;
}
