#include "platform/feature/store/History.h"

#include <unordered_map>
#include <unordered_set>

#include "platform/command/KIVApplication.h"
#include "platform/document/KIVDocument.h"
#include "platform/feature/KIVSpecNotification.h"
#include "platform/feature/KIVSpecUnrecordedScope.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/feature/store/Reattaching.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVSlabDeque.h"
#include "platform/system/KIVTime.h"

namespace kiv_feature {
namespace {

enum class Mode { None = 0, Undo = 1, Redo = 2 };

/// What a step holds, in one word: an entry of the store, or a record that a program registered.
class Item {
 public:
  Item(std::unique_ptr<Entry> entry, bool isUpkeep)
      : m_word(std::uintptr_t(entry.release()) | (isUpkeep ? kUpkeep : 0)) {}
  Item(KIVSpecModification* record, bool isUpkeep)
      : m_word(std::uintptr_t(record) | kRecord | (isUpkeep ? kUpkeep : 0)) {
    record->AddRef();
  }
  Item(Item&& other) noexcept : m_word(std::exchange(other.m_word, 0)) {}
  ~Item() { IsRecord() ? (void)AsRecord()->Release() : delete AsEntry(); }

  void Replay(bool isUndo) const {
    if (!IsRecord()) return AsEntry()->Replay(isUndo);
    KIVSetSpec touched;
    isUndo ? AsRecord()->mRefuse(touched) : AsRecord()->mRedo(0, touched);
  }
  void ListTouched(FeatureList& touched) const {
    if (!IsRecord()) AsEntry()->ListTouched(touched);
  }
  Entry* GetEntry() const { return IsRecord() ? nullptr : AsEntry(); }
  /// Whether it was recorded within a KIVSpecUpkeepScope.
  bool IsUpkeep() const { return m_word & kUpkeep; }

 private:
  static constexpr std::uintptr_t kRecord = 1, kUpkeep = 2;

  bool IsRecord() const { return m_word & kRecord; }
  std::uintptr_t Address() const { return m_word & ~(kRecord | kUpkeep); }
  Entry* AsEntry() const { return reinterpret_cast<Entry*>(Address()); }
  KIVSpecModification* AsRecord() const {
    return reinterpret_cast<KIVSpecModification*>(Address());
  }

  std::uintptr_t m_word;  // An address, whose lowest bits tell what is there.
};

struct Step : KIVSlabAllocated {
  /// A document that the step concerns, with its state before the step.
  struct Share {
    Store* store;
    int stakes;  ///< Of KIVSpecStake.
    int wasDirty;
    int lastingCount;
    KIVTime changed;
  };

  Step() = default;
  Step(const Step&) = delete;
  ~Step() {
    for (const Share& share : shares) --share.store->stepCount;
    while (!entries.empty()) entries.pop_back();
  }

  KIVSlabDeque<Item> entries;
  KIVSlabVector<Share> shares;
  /// Whether the user has anything to undo in the step: more than upkeep, notifications, and writes
  /// of values that were there already.
  bool hasEffect = false;
  /// The history was emptied while the step was open. The step can still be taken back, but is not
  /// kept.
  bool isForgotten = false;
  /// The document in which the user undid or redid it last, until something else is done there. The
  /// undo may have removed the link to the part where the step worked; this document finds the redo
  /// all the same (Histories.AStepCanBeRedoneWhereItWasUndoneThoughItTookTheLinkAlong).
  KIVDocument_var replayedThrough;
};

bool Means(const Step::Share& share, KIVSpecStake stake) { return share.stakes & int(stake); }

using Stack = KIVSlabVector<std::unique_ptr<Step>>;

/// The steps of all documents that can be undone and redone. It empties itself as the documents
/// close, like World (Store.h).
struct History {
  static History& Get() {
    static History& history = *new History;
    return history;
  }

  Stack done;
  Stack undone;
  std::unique_ptr<Step> open;
  /// The serial of the last feature that was made before the open step.
  std::uint64_t serialBeforeOpen = 0;
  /// The serial of the last feature that was made before a program registered its latest record.
  std::uint64_t serialAtRecord = 0;
  Step* replayed = nullptr;
  KIVListVal<KIVDocument_var> alsoTold;  ///< See KIVSpecTellOfReplay.
  bool isInTransaction = false;
  bool isTakenBack = false;  ///< That transaction.
  int upkeepScopes = 0;
  Mode mode = Mode::None;
  std::uint64_t replayCount = 0;
  std::uint64_t stepCount = 0;
};

/// A set of stores. It is kept in Store::visit, so only the set made last is valid. `Which` tells
/// what it is for: to read the histories of the stores, to empty these, or to close the stores.
class StoreSet {
 public:
  enum class Which { Read, Emptied, Closed };

  explicit StoreSet(Which which) : m_which(which) { s_lastMark += 2; }

  bool Has(const Store& store) const { return store.visit >= m_met; }
  /// Whether the step concerns a store of the set: it is in the history of that store or, as
  /// `Which` says, has to be dropped when this history is emptied or the store closes.
  bool Meets(const Step& step) const {
    return std::ranges::any_of(step.shares, [this](const Step::Share& share) {
      return Counts(share) && Has(*share.store);
    });
  }
  void Add(const Step& step) {
    for (const Step::Share& share : step.shares) {
      if (Counts(share)) Add(*share.store);
    }
  }
  /// Adds the store. Unless the set is for stores that close, also adds all stores that use this
  /// one, and all that these use: their steps belong to its history (KIVFeatureStore::JoinHistory).
  void Add(Store& store) {
    KIVSlabVector<Store*> met;
    Meet(store, m_metWithUsers, met);
    if (m_which == Which::Closed) return;
    for (std::size_t i = 0; i < met.size(); ++i) {
      for (const auto* const user : met[i]->joinedTo) Meet(user->State(), m_metWithUsers, met);
    }
    for (std::size_t i = 0; i < met.size(); ++i) {
      for (const auto* const used : met[i]->joined) Meet(used->State(), m_met, met);
    }
  }

 private:
  bool Counts(const Step::Share& share) const {
    return Means(share, KIVSpecStake::Work) ||
           (m_which == Which::Read && Means(share, KIVSpecStake::Choice)) ||
           (m_which == Which::Closed && Means(share, KIVSpecStake::Upkeep));
  }

  static void Meet(Store& store, std::uint64_t mark, KIVSlabVector<Store*>& met) {
    if (store.visit >= mark) return;
    store.visit = mark;
    met.push_back(&store);
  }

  static inline std::uint64_t s_lastMark = 0;
  const Which m_which;
  const std::uint64_t m_met = s_lastMark + 1, m_metWithUsers = s_lastMark + 2;
};

/// Takes the step out of the histories of these stores. It stays in the histories of other stores.
void TakeOut(Step& step, const StoreSet& stores) {
  for (Step::Share& share : step.shares) {
    if (stores.Has(*share.store)) share.stakes &= ~int(KIVSpecStake::Choice);
  }
  if (!step.replayedThrough) return;
  const Store* const through = StoreOf(step.replayedThrough);
  if (!through || stores.Has(*through)) step.replayedThrough = nullptr;
}

/// Moves the steps that meet these stores to `taken`, and with them each earlier step that shares a
/// store with one of them. Any other step leaves the histories of these stores.
void TakeSteps(Stack& stack, StoreSet& stores, Stack& taken) {
  for (auto step = stack.rbegin(); step != stack.rend(); ++step) {
    if (!stores.Meets(**step)) {
      TakeOut(**step, stores);
      continue;
    }
    stores.Add(**step);
    taken.push_back(std::move(*step));
  }
  std::erase(stack, nullptr);
}

/// Ending a step purges features, whose extensions may do anything, even close a document; so the
/// steps first let go of their stores.
void EndSteps(Stack steps) {
  for (const std::unique_ptr<Step>& step : steps) {
    for (const Step::Share& share : std::exchange(step->shares, {})) --share.store->stepCount;
  }
}

/// The step that comes next in the history of the store. When a later step has written in one of
/// its documents, or in one that shares their history (KIVFeatureStore::JoinHistory), the later
/// step must go first.
Stack::iterator NextStep(Stack& stack, Store& store) {
  if (stack.empty()) return stack.end();
  // Mostly the latest step has worked in this document or in one that it uses. Then there is no
  // need to walk over all documents that share a history with it.
  for (const Step::Share& share : stack.back()->shares) {
    if (!Means(share, KIVSpecStake::Work)) continue;
    if (share.store == &store || std::ranges::count(share.store->joinedTo, &store.owner)) {
      return stack.end() - 1;
    }
  }

  StoreSet joined(StoreSet::Which::Read);
  joined.Add(store);
  const KIVDocument* const document = store.owner.GetDocument();
  const auto latest = std::find_if(stack.rbegin(), stack.rend(), [&](const auto& step) {
    return joined.Meets(*step) || step->replayedThrough.Get() == document;
  });
  if (latest == stack.rend()) return stack.end();
  auto next = latest.base() - 1;
  StoreSet inTheWay(StoreSet::Which::Read);
  inTheWay.Add(**next);
  for (auto later = next + 1; later != stack.end(); ++later) {
    if (!inTheWay.Meets(**later)) continue;
    inTheWay.Add(**later);
    next = later;
  }
  return next;
}

/// The features that a step has touched, by document. The first call of In collects them, for all
/// documents.
class TouchedFeatures {
 public:
  explicit TouchedFeatures(const Step& step) : m_step(&step) {}

  const FeatureList& In(const Store& store) {
    if (m_step) {
      FeatureList touched;
      for (const Item& entry : std::exchange(m_step, nullptr)->entries) entry.ListTouched(touched);
      for (Feature* feature : touched) m_byStore[StoreOf(*feature)].push_back(feature);
    }
    return m_byStore[&store];
  }

 private:
  const Step* m_step;
  std::unordered_map<const Store*, FeatureList> m_byStore;
};

class ReplayNotification final : public KIVSpecNotification {
 public:
  ReplayNotification(TouchedFeatures& touched, Store& store)
      : m_touched(&touched), m_store(&store), m_document(store.owner.GetDocument()) {}

  const KIVListValKIVBaseUnknown_var* GivePath() override {
    if (!m_touched) return &m_path;
    std::unordered_set<const Feature*> listed;
    for (Feature* feature : std::exchange(m_touched, nullptr)->In(*m_store)) {
      ListWithFathers(*feature, listed);
    }
    return &m_path;
  }

  void Send(const char* event) {
    if (!m_document->IsNull()) {
      KIVAttempt(event, [&] { DispatchCallbacks(m_document, event, this); });
    }
  }
  /// A subscriber may keep the notification longer than the step lives.
  void ForgetStep() { m_touched = nullptr; }

 private:
  void ListWithFathers(Feature& feature, std::unordered_set<const Feature*>& listed) {
    if (!listed.insert(&feature).second) return;
    if (feature.father) ListWithFathers(*feature.father, listed);
    m_path.Append(&feature);
  }

  TouchedFeatures* m_touched;
  const Store* const m_store;
  const KIVDocument_var m_document;
  KIVListValKIVBaseUnknown_var m_path;
};

/// Undoes or redoes the step. It goes on when an entry throws, since half a step would be worse,
/// and then answers false. What a subscriber of the events throws does not count.
bool Replay(Step& step, Mode mode) {
  History& history = History::Get();
  const KIVScopedValue replaying(history.mode, mode);
  const KIVScopedValue replayed(history.replayed, &step);
  TouchedFeatures touched(step);
  KIVSlabVector<KIV_var<ReplayNotification>> notifications;
  for (const Step::Share& share : step.shares) {
    notifications.push_back(KIVNew<ReplayNotification>(touched, *share.store));
  }

  for (const auto& each : notifications) each->Send(KIVDocument::BEFORE_UNDO_REDO);
  bool isSound = true;
  const bool isUndo = mode == Mode::Undo;
  const std::size_t count = step.entries.size();
  std::size_t next = 0;
  const auto replayRest = [&] {
    while (next < count) {
      const std::size_t index = next++;
      step.entries[isUndo ? count - 1 - index : index].Replay(isUndo);
    }
  };
  while (next < count) {
    isSound &= KIVAttempt("The replay of an undo record", std::ref(replayRest));
  }
  ReattachLostCopies();
  FollowLooseLinks();
  history.alsoTold.RemoveDuplicates();
  for (const KIVDocument_var& document : history.alsoTold) {
    Store* const store = StoreOf(document);
    if (!store || std::ranges::count(step.shares, store, &Step::Share::store)) continue;
    notifications.push_back(KIVNew<ReplayNotification>(touched, *store));
  }
  for (const auto& each : notifications) each->Send(KIVDocument::UNDO_REDO);
  for (const auto& each : notifications) each->ForgetStep();
  history.alsoTold.RemoveAll();
  ++history.replayCount;
  return isSound;
}

HRESULT MoveStep(Store& store, Stack& from, Stack& to, Mode mode) {
  const History& history = History::Get();
  if (history.isInTransaction || history.mode != Mode::None) return E_FAIL;
  const KIVMemoryReserve reserve;
  const auto next = NextStep(from, store);
  if (next == from.end()) return S_FALSE;
  if (!reserve.IsWhole((*next)->entries.size())) return KIVRefuseForMemory();
  std::unique_ptr<Step> step = std::move(*next);
  from.erase(next);
  const bool isSound = Replay(*step, mode);
  step->replayedThrough = store.owner.GetDocument();
  if (!step->shares.empty()) to.push_back(std::move(step));
  if (KIVApplication* const application = KIVApplication::MainApplication()) {
    KIVAttempt("The end of an undo or redo", [&] { application->EndTransaction(); });
  }
  return isSound ? S_OK : E_UNEXPECTED;
}

std::unique_ptr<Step> TakeOpenStep() {
  History::Get().serialBeforeOpen = LastSerial();
  std::unique_ptr<Step> step = std::move(History::Get().open);
  if (!step) return nullptr;
  for (Step::Share& share : step->shares) {
    share.stakes = std::exchange(share.store->stakesInOpenStep, 0);
  }
  return step;
}

void RestoreDirtiness(const Step& step) {
  for (const Step::Share& share : step.shares) {
    if (share.lastingCount != share.store->lastingCount) continue;
    KIVDocument& document = *share.store->owner.GetDocument();
    document.SetDirty(share.wasDirty);
    document.SetModificationTimer(share.changed);
  }
}

/// Whether an undo of the step would change nothing for the user: the step consists of upkeep
/// (KIVSpecUpkeepScope), and of features that it has made and removed again.
bool LeavesNothing(const Step& step, std::uint64_t serialBefore) {
  const bool hasMadeSome = LastSerial() > serialBefore;
  FeatureList touched;
  return std::ranges::all_of(step.entries, [&](const Item& item) {
    if (item.IsUpkeep()) return true;
    if (!hasMadeSome) return false;
    touched.clear();
    item.ListTouched(touched);
    return !touched.empty() && std::ranges::all_of(touched, [&](const Feature* feature) {
      return feature->goesWithItsStep && feature->serial > serialBefore && feature->isRemoved;
    });
  });
}

void Begin(KIVCommand*, int, void*) {
  History::Get().isInTransaction = true;
  ++History::Get().stepCount;
}

void TakeBack(KIVCommand*, int, void*) {
  History::Get().isTakenBack = true;
  Stack steps;
  Step* const step = steps.emplace_back(TakeOpenStep()).get();
  if (!step) return;
  Replay(*step, Mode::Undo);
  RestoreDirtiness(*step);
  EndSteps(std::move(steps));
}

void Close(KIVCommand*, int, void*) {
  History& history = History::Get();
  history.isInTransaction = history.isTakenBack = false;
  const std::uint64_t serialBefore = history.serialBeforeOpen;
  std::unique_ptr<Step> step = TakeOpenStep();
  if (!step || step->shares.empty()) return;
  Stack dropped;
  const bool leavesNothing = LeavesNothing(*step, serialBefore);
  if (leavesNothing || !step->hasEffect) {
    const bool hasUpkeep = std::ranges::any_of(step->entries, &Item::IsUpkeep);
    if (leavesNothing && !hasUpkeep) RestoreDirtiness(*step);
    dropped.push_back(std::move(step));
    return EndSteps(std::move(dropped));
  }
  // A step without work of its own, such as a mere choice, counts as the work of all its documents:
  // else no undo would find it.
  const auto isWork = [](const Step::Share& share) { return Means(share, KIVSpecStake::Work); };
  if (std::ranges::none_of(step->shares, isWork)) {
    for (Step::Share& share : step->shares) share.stakes = int(KIVSpecStake::Work);
  }
  // The user has done something new, so `replayedThrough` ends. Only the steps that were redone
  // just before have one; they lie on top.
  for (auto redone = history.done.rbegin(); redone != history.done.rend(); ++redone) {
    if (!std::exchange((*redone)->replayedThrough, nullptr)) break;
  }
  if (!history.undone.empty()) {
    StoreSet stores(StoreSet::Which::Read);
    stores.Add(*step);
    TakeSteps(history.undone, stores, dropped);
  }
  if (step->isForgotten) {
    StoreSet stores(StoreSet::Which::Closed);
    stores.Add(*step);
    TakeSteps(history.done, stores, dropped);
  }
  (step->isForgotten ? dropped : history.done).push_back(std::move(step));
  EndSteps(std::move(dropped));
}

const KIVApplication::Hook kJoinsEveryApplication([](KIVApplication& application) {
  application.Subscribe(KIVTransactionBegin, nullptr, nullptr, Begin);
  application.Subscribe(KIVTransactionTakenBack, nullptr, nullptr, TakeBack);
  application.Subscribe(KIVTransactionClosed, nullptr, nullptr, Close);
});

/// The step that is being recorded, made when there is none. Notes that it concerns the document of
/// the store in the way that `stake` tells.
Step& OpenStepOf(Store& store, KIVSpecStake stake) {
  std::unique_ptr<Step>& step = History::Get().open;
  // make_unique would first fill the step with zeros, which takes a tenth of a short command.
  if (!step) step.reset(new Step);
  if (store.stakesInOpenStep == 0) {
    const KIVDocument& document = *store.owner.GetDocument();
    KIVTime changed(0);
    (void)document.GetTimeStamp(changed);
    step->shares.push_back({&store, 0, document.GetDirty(), store.lastingCount, changed});
    ++store.stepCount;
  }
  store.stakesInOpenStep |= int(stake);
  return *step;
}

/// Adds a program's record, a KIVSpecModification or a KIVSpecEntry, to the open step.
template <class Record>
HRESULT Register(Store& store, Record record) {
  if (!record) return E_INVALIDARG;
  if (!IsRecording(store)) return E_FAIL;
  History& history = History::Get();
  history.serialAtRecord = LastSerial();
  const bool isUpkeep = history.upkeepScopes > 0;
  KIVSpecStake stake = record->GetStake();
  if (isUpkeep) stake = stake == KIVSpecStake::Work ? KIVSpecStake::Upkeep : KIVSpecStake::News;
  Step& step = OpenStepOf(store, stake);
  step.hasEffect |= !isUpkeep && stake != KIVSpecStake::News;
  step.entries.emplace_back(std::move(record), isUpkeep);
  return S_OK;
}

KIVSpecTransaction* TransactionOf(Store* store) {
  return store && IsRecording(*store) ? &store->owner.Transaction() : nullptr;
}

}  // namespace

bool IsRecording(const Store& store) {
  const History& history = History::Get();
  return store.isRecording && history.isInTransaction && history.mode == Mode::None;
}

bool IsNewInOpenStep(const Feature& feature) {
  return feature.goesWithItsStep && feature.serial > History::Get().serialBeforeOpen;
}

bool GoesWithFirstText(const Feature& feature) {
  return feature.slotCount == 0 && IsNewInOpenStep(feature) &&
         feature.serial > History::Get().serialAtRecord;
}

void Record(Store& store, std::unique_ptr<Entry> entry) {
  const bool isMark = entry->IsOnlyMark();
  const bool isUpkeep = isMark && History::Get().upkeepScopes > 0;
  // An entry that only marks a feature as out of date counts as a KIVSpecStake::Choice: when the
  // document of that feature closes, the other documents can keep the step.
  const KIVSpecStake markStake = isUpkeep ? KIVSpecStake::News : KIVSpecStake::Choice;
  Step& step = OpenStepOf(store, isMark ? markStake : KIVSpecStake::Work);
  step.hasEffect = step.hasEffect || (!isUpkeep && !entry->IsInVain());
  step.entries.emplace_back(std::move(entry), isUpkeep);
}

Entry* LatestEntry() {
  const Step* const step = History::Get().open.get();
  return step && !step->entries.empty() ? step->entries.back().GetEntry() : nullptr;
}

void DropLatestEntry() { History::Get().open->entries.pop_back(); }

void WholeChange::RequireMemory() {
  const History& history = History::Get();
  if (!history.isInTransaction || history.isTakenBack || history.mode != Mode::None) return;
  KIVMemoryReserve::Require(history.open ? history.open->entries.size() : 0);
}

bool HasSteps(Store& store) {
  const History& history = History::Get();
  // Without any step, spares the walk over all documents that share a history with this one: a
  // program may call HasSteps for many documents.
  if (history.done.empty() && history.undone.empty()) return false;
  StoreSet stores(StoreSet::Which::Read);
  stores.Add(store);
  const auto isOfThese = [&](const std::unique_ptr<Step>& step) { return stores.Meets(*step); };
  return std::ranges::any_of(history.done, isOfThese) ||
         std::ranges::any_of(history.undone, isOfThese);
}

HRESULT Undo(Store& store) {
  return MoveStep(store, History::Get().done, History::Get().undone, Mode::Undo);
}

HRESULT Redo(Store& store) {
  return MoveStep(store, History::Get().undone, History::Get().done, Mode::Redo);
}

void DropSteps(Store& store) {
  if (store.stakesInOpenStep != 0) History::Get().open->isForgotten = true;
  Stack dropped;
  for (Stack* stack : {&History::Get().undone, &History::Get().done}) {
    if (stack->empty()) continue;
    StoreSet stores(StoreSet::Which::Emptied);
    stores.Add(store);
    TakeSteps(*stack, stores, dropped);
  }
  EndSteps(std::move(dropped));
}

void LeaveHistory(Store& store) {
  if (store.stepCount == 0) return;
  History& history = History::Get();
  const auto leave = [&](Step* step) {
    if (!step) return;
    store.stepCount -= int(std::erase_if(
        step->shares, [&](const Step::Share& share) { return share.store == &store; }));
  };
  leave(history.open.get());
  leave(history.replayed);
  store.stakesInOpenStep = 0;

  Stack dropped;
  for (Stack* stack : {&history.undone, &history.done}) {
    StoreSet stores(StoreSet::Which::Closed);
    stores.Add(store);
    TakeSteps(*stack, stores, dropped);
    for (const std::unique_ptr<Step>& step : *stack) leave(step.get());
  }
  EndSteps(std::move(dropped));
}

}  // namespace kiv_feature

KIV_DEFINE_CLASS(KIVSpecModification, KIVBaseUnknown, KIVImplementation, "KIVNull")
KIV_DEFINE_CLASS(KIVSpecNotification, KIVNotification, KIVImplementation, "KIVNull")

HRESULT KIVSpecTransaction::Register(KIVSpecModification* record) {
  return kiv_feature::Register(m_store.State(), record);
}

HRESULT KIVSpecTransaction::Register(std::unique_ptr<KIVSpecEntry> record) {
  return kiv_feature::Register(m_store.State(), std::move(record));
}

KIVSpecUpkeepScope::KIVSpecUpkeepScope() { ++kiv_feature::History::Get().upkeepScopes; }

KIVSpecUpkeepScope::~KIVSpecUpkeepScope() { --kiv_feature::History::Get().upkeepScopes; }

bool KIVSpecUpkeepScope::IsOpen() { return kiv_feature::History::Get().upkeepScopes > 0; }

KIVSpecUnrecordedScope::KIVSpecUnrecordedScope()
    : m_wasInTransaction(std::exchange(kiv_feature::History::Get().isInTransaction, false)) {}

KIVSpecUnrecordedScope::~KIVSpecUnrecordedScope() {
  kiv_feature::History::Get().isInTransaction = m_wasInTransaction;
}

KIVSpecTransaction* KIVSpecGetCurrentTransaction(KIVISpecObject* object) {
  const kiv_feature::Feature* const feature = kiv_feature::AsFeature(object);
  return feature ? kiv_feature::TransactionOf(StoreOf(*feature)) : nullptr;
}

KIVSpecTransaction* KIVSpecGetDocumentTransaction(KIVDocument* document) {
  return kiv_feature::TransactionOf(kiv_feature::StoreOf(document));
}

bool KIVSpecIsNewInStep(const KIVBaseUnknown* feature) {
  const kiv_feature::Feature* const made = kiv_feature::AsFeature(feature);
  return made && kiv_feature::IsNewInOpenStep(*made);
}

bool KIVSpecGoesWithStep(const KIVBaseUnknown* feature) {
  const kiv_feature::Feature* const made = kiv_feature::AsFeature(feature);
  return made && kiv_feature::GoesWithFirstText(*made);
}

void KIVSpecTellOfReplay(KIVDocument* document) {
  kiv_feature::History& history = kiv_feature::History::Get();
  if (history.replayed) history.alsoTold.Append(document);
}

int KIVSpecGetUndoRedoMode() { return int(kiv_feature::History::Get().mode); }

std::uint64_t KIVSpecCountSteps() { return kiv_feature::History::Get().stepCount; }
std::uint64_t KIVSpecCountReplays() { return kiv_feature::History::Get().replayCount; }
