// What takes the place of another feature: the second half of KIVSpecCloning.h.

#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/store/Cloning.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Plugging.h"
#include "platform/feature/store/Reattaching.h"
#include "platform/feature/store/Update.h"
#include "platform/feature/store/Values.h"

using namespace kiv_feature;

void KIVSpecTakeIdentities(KIVISpecObject* cloneObject, KIVISpecObject* sourceObject) {
  Feature* const source = AsLiveFeature(sourceObject);
  Feature* const clone = AsLiveFeature(cloneObject);
  if (!source || !clone) return;
  std::vector<std::pair<Held, Held>> open = {{source, clone}};
  for (std::size_t next = 0; next < open.size(); ++next) {
    const auto [from, to] = open[next];
    for (const Slot& slot : from->Slots()) {
      const ElementList* const elements = slot.Elements();
      const ElementList* const same = elements ? to->OwnElements(*slot.key) : nullptr;
      if (!same || same->Size() != elements->Size()) continue;
      for (int i = 0; i < same->Size(); ++i) open.emplace_back(&elements->At(i), &same->At(i));
    }
    for (const Held& copy : CopiesBelow(*from)) {
      Feature* const same = copy->isStored ? ElementByOrigin(*to, copy->Origin()) : nullptr;
      if (same) open.emplace_back(copy, same);
    }
    if (next > 0 && !from->isCopy && to->id != from->id) WriteId(*to, from->id);
  }
}

namespace {

/// Erases the properties of the feature and of the stored copies below it. ResetAll leaves these
/// alone, since they are not inherited.
void ErasePropertiesIn(Feature& feature) {
  std::vector<const Key*> keys;
  for (const Slot& slot : feature.Slots()) {
    if (slot.state != 0 && slot.key->IsProperty()) keys.push_back(slot.key);
  }
  for (const Key* key : keys) WriteSlot(feature, Slot(*key));
  for (const Held& copy : CopiesBelow(feature)) {
    if (copy->isStored && copy->IsAlive()) ErasePropertiesIn(*copy);
  }
}

void HandOver(KIVFeatureId id, Feature& successor) {
  const Feature* const present = StoreOf(successor)->members.Find(id.number);
  // The predecessor has come back, or another feature has its number.
  if (present && present->IsAlive()) return;
  WriteId(successor, id);
}

}  // namespace

KIVSpecIdentity::KIVSpecIdentity(KIVISpecObject* predecessor) {
  const Feature* const feature = AsLiveFeature(predecessor);
  if (feature && !feature->isCopy) m_id = feature->id;
}

KIVISpecObject_var KIVSpecIdentity::FindBelow(KIVISpecObject* object) const {
  const Feature* const father = AsLiveFeature(object);
  Feature* const present = father ? StoreOf(*father)->members.Find(m_id.number) : nullptr;
  const bool isIt = present && present->id == m_id && present->father == father;
  return isIt && present->IsAlive() ? KIVISpecObject_var(present) : nullptr;
}

void KIVSpecIdentity::PassTo(KIVISpecObject* object) const {
  Feature* const successor = AsLiveFeature(object);
  if (!m_id.number || !successor || successor->isCopy) return;
  HandOver(m_id, *successor);
  FollowLooseLinks();
}

struct KIVSpecSuccession::State {
  struct Copy {
    Held father, clone;
    KIVLastingLink toFather = {};  // Set by Keep: finds `father` again in a reopened document.
    bool isReopened = false;       // The document of `father` was reopened after the cut.
  };
  /// A pointer of some other feature, `holder`, at `former`: the predecessor, one of its copies or
  /// something below them. TakePlaces aims it at `target`, which has taken the place of `former`.
  struct Entry {
    Held holder;
    const Key* key;
    int index;
    Held former, target;
    std::vector<const Key*> watched;  // See WatchedBy.
    KIVLastingLink toHolder = {};     // Set by Keep: finds `holder` again in a reopened document.
  };

  /// The feature or, when its document was closed and opened again, the one that the link finds
  /// there.
  static Feature* Present(const Held& feature, const KIVLastingLink& link) {
    return feature->IsAlive() ? feature.Get() : AsLiveFeature(link.Find());
  }

  /// Whether a copy of the element, or a copy of such a copy, has something of its own. A copy that
  /// has nothing needs no successor: it is made anew when somebody asks for it.
  static bool HasAnythingStored(const Feature& element) {
    return std::ranges::any_of(InstancesOf(element), [](const Held& copy) {
      return copy->isCopy && copy->IsAlive() && (copy->isStored || HasAnythingStored(*copy));
    });
  }

  void CloneCopiesOf(Feature& element, Feature& heir, Container* home) {
    for (const Held& copy : InstancesOf(element)) {
      if (!copy->isCopy || !copy->IsAlive()) continue;
      if (!copy->isStored && !HasAnythingStored(*copy)) continue;
      Feature& clone = cloner.Clone(*copy, &element, &heir, home ? *home : *copy->container);
      copies.push_back({copy->father, &clone});
      if (home) {
        copies.back().toFather = KIVLastingLink(LinkBytes(*StoreOf(*copy), *copy->father));
      }
      NoteEntriesInto(*copy, clone, home);
      CloneCopiesOf(*copy, clone, home);
    }
  }

  /// The attributes of the input with which the observer goes out of date; a null key stands for
  /// the input as a whole.
  static std::vector<const Key*> WatchedBy(const Feature& observer, const Feature& input) {
    std::vector<const Key*> keys;
    if (!observer.rare || IsUnseen(input)) return keys;
    const Dependencies& inputs = observer.rare->inputs;
    for (auto each = inputs.lower_bound({input.serial, nullptr});
         each != inputs.end() && each->first.first == input.serial; ++each) {
      keys.push_back(each->first.second);
    }
    return keys;
  }

  /// Notes who points at the source or at something below it, and what the source has of its own.
  void NoteEntriesInto(Feature& source, Feature& clone, const Container* home) {
    HeldList open{&source};
    for (std::size_t next = 0; next < open.size(); ++next) {
      const Held feature = open[next];
      if (feature != &source && cloner.StaysBehind(*feature)) continue;
      for (Held& child : ChildrenOf(*feature)) open.push_back(std::move(child));
      // A reference may be pasted into another document. So only TakeIdentity hands on what its
      // elements are known by: see `identities`.
      if (source.father && feature != &source && !feature->isCopy) {
        elements.emplace_back(feature->id, cloner.SameInClone(clone, source, *feature));
      }
      for (const Pointer* pointer : PointersAt(*feature)) {
        Feature& holder = *pointer->holder;
        const bool isLeft = !IsUnseen(*feature) && cloner.StaysBehind(*pointer->key, *feature);
        if (!pointer->isInUse || isLeft || IsOrLiesBelow(holder, &source)) continue;
        Feature* const target = cloner.SameInClone(clone, source, *feature);
        if (!target) continue;
        const int index = holder.FindSlot(*pointer->key)->Pointers()->IndexOf(*pointer);
        entries.push_back(
            {&holder, pointer->key, index, feature, target, WatchedBy(holder, *feature)});
        if (!home) continue;
        entries.back().toHolder = KIVLastingLink(LinkBytes(*StoreOf(holder), holder));
        // With a number, the target stays when the document of its element closes.
        Number(*target);
      }
    }
  }

  /// Some clones still point at the predecessor, or at something that was cloned with it. Aims
  /// these pointers at the successor, or at the clone of that thing. A pointer at a copy below
  /// these is aimed at the same copy below the successor or clone.
  static void Reaim(const Cloner& cloner, const Feature& predecessor, Feature* successor) {
    std::unordered_map<const Feature*, Feature*> heirs{{&predecessor, successor}};
    for (const auto& [source, clone] : cloner.Pairs()) heirs.emplace(source, clone);
    const std::function<Feature*(Feature&)> heirOf = [&](Feature& source) -> Feature* {
      if (const auto found = heirs.find(&source); found != heirs.end()) return found->second;
      Feature* const father = source.isCopy ? heirOf(*source.father) : nullptr;
      return father && father->IsAlive() ? cloner.Same(*father, source) : nullptr;
    };
    for (const auto& [source, clone] : cloner.Pairs()) ReaimOwnPointers(*clone, heirOf);
  }

  /// Puts the clone of a copy below its father. When the father's document was closed and opened
  /// again since the user cut the element, the father may have the former copy again, from the
  /// file. Then that copy stays, with all that points at it, and gets only what the clone has for
  /// elements that are new.
  static void PutInPlace(Feature& copy, Feature& father, bool isReopened) {
    const Key* const role = copy.reference ? copy.reference->role : nullptr;
    const bool fits = role && copy.IsAlive() && father.IsAlive();
    if (!fits || !CouldBeCopyIn(father, *role, copy)) return;
    const Held present = isReopened ? CopyOf(father, *copy.reference) : nullptr;
    if (!present || !present->isStored) return AdoptAsCopy(father, *role, copy);
    for (const Held& below : CopiesBelow(copy)) {
      if (below->isStored) PutInPlace(*below, *present, isReopened);
    }
    for (const Held& shown : InstancesOf(copy)) (void)Rebase(*shown, *present, nullptr);
  }

  /// The successor gets the values of `former` in the place of all its own.
  void TakeDataOf(Feature& former) {
    ErasePropertiesIn(*successor);
    ResetAll(*successor);
    (void)Reset(*successor, ExtensionsKey());
    cloner.CopyData(former, former.reference, *successor);
  }

  /// Clones the copies that Keep has kept. For all that it has noted, finds what TakePlaces puts in
  /// the place: something in these clones or in the successor.
  void TakeCopiesAndUsersOf(const State& kept) {
    std::unordered_map<const Feature*, Feature*> heirs{{kept.successor, successor}};
    for (const Copy& copy : kept.copies) {
      const Held& source = copy.clone;
      Feature* const heir = source->IsAlive() ? heirs[source->reference] : nullptr;
      const Held father = heir ? Present(copy.father, copy.toFather) : nullptr;
      if (!father) continue;
      Feature& clone = cloner.Clone(*source, source->reference, heir, *father->container);
      heirs[source] = &clone;
      copies.push_back({father, &clone, {}, /*isReopened=*/father != copy.father});
    }
    // What stands for something below one of the kept features.
    const auto heirOf = [&](const Feature* inner) -> Feature* {
      const Feature* top = inner;
      while (top && !heirs.contains(top)) top = top->father;
      return top && heirs[top] ? cloner.SameInClone(*heirs[top], *top, *inner) : nullptr;
    };
    for (const Entry& entry : kept.entries) {
      Feature* const holder = Present(entry.holder, entry.toHolder);
      Feature* const heir = holder ? heirOf(entry.target) : nullptr;
      if (!heir) continue;
      entries.push_back({holder, entry.key, entry.index, entry.former, heir, entry.watched});
    }
    for (const auto& [former, inner] : kept.elements) elements.emplace_back(former, heirOf(inner));
  }

  /// The pointer that the entry describes; null when its holder has no such pointer any more.
  static const Pointer* PointerOf(const Entry& entry) {
    const Feature& holder = *entry.holder;
    const Slot* const value = holder.IsAlive() ? OwnValue(holder, *entry.key) : nullptr;
    return value && entry.index < value->Size() ? &value->Pointers()->At(entry.index) : nullptr;
  }

  /// Aims the pointer at the successor, unless a program has aimed it at something else meanwhile.
  static void Redirect(const Entry& entry) {
    const Pointer* const pointer = PointerOf(entry);
    if (!pointer || !IsPresent(*entry.target)) return;
    const Feature* const present = pointer->target;
    const bool isAnother = present && StoreOf(*present) && present != entry.former;
    // A link to a feature that was cut waits for it, as long as nobody has looked behind the link.
    const bool waits = present && present->IsStandIn() && IsLost(*present);
    // It goes on waiting when the successor has nothing there: else its document would be edited.
    if (isAnother || !(waits ? entry.target->IsAlive() : IsDead(present))) return;
    (void)SetTarget(*entry.holder, *entry.key, entry.target, entry.index + 1);
  }

  /// A feature that went out of date with the predecessor does so with the successor. Call this
  /// when the pointers from other documents have found the successor, too.
  static void GoOnWatching(const Entry& entry) {
    const Pointer* const pointer = entry.watched.empty() ? nullptr : PointerOf(entry);
    if (!pointer || pointer->target != entry.target) return;
    for (const Key* key : entry.watched) AddDependency(*entry.holder, *entry.target, key);
    KIVISpecObject_var(entry.holder)->SetUpToDate(0);
  }

  Cloner cloner;
  KIVFeatureId id;
  Held successor;
  std::vector<Copy> copies;  // Each after the one that it is a copy of.
  std::vector<Entry> entries = {};
  /// The identities of what the predecessor and its copies have of their own, each with its clone.
  std::vector<std::pair<KIVFeatureId, Held>> elements = {};
  /// The identities of the elements of the predecessor's reference, each with that of the element
  /// in the clone that the successor is made from.
  std::vector<std::pair<KIVFeatureId, KIVFeatureId>> identities = {};
  Held original = {};  // A clone of the predecessor itself, for PassOn.
};

KIVSpecSuccession::KIVSpecSuccession(std::unique_ptr<State> state) : m_state(std::move(state)) {}

KIVSpecSuccession::KIVSpecSuccession(KIVISpecObject* predecessor, KIVISpecObject* reference,
                                     const KIVListValKIVISpecAttrKey_var& left)
    : m_state(new State{Cloner(left), {}, nullptr, {}}) {
  Feature* const former = AsLiveFeature(predecessor);
  Feature* const model = AsLiveFeature(reference);
  if (!former || !former->IsWritable() || !model) return;
  m_state->id = former->id;
  m_state->successor =
      &m_state->cloner.Clone(*former, former->reference, model, *former->container);
  m_state->NoteEntriesInto(*former, *m_state->successor, nullptr);
  m_state->cloner.KeepAllOutside(*StoreOf(*former));
  m_state->CloneCopiesOf(*former, *m_state->successor, nullptr);
  State::Reaim(m_state->cloner, *former, m_state->successor);
}

std::unique_ptr<const KIVSpecSuccession> KIVSpecSuccession::Keep(
    KIVISpecObject* predecessor, KIVISpecObject* clone, const KIVListValKIVISpecAttrKey_var& left) {
  Feature* const former = AsLiveFeature(predecessor);
  Feature* const keeper = AsLiveFeature(clone);
  // A container of its own: a paste takes all that lies in the clipboard's other containers.
  Container* const home =
      former && keeper ? ApplicativeContainer(*StoreOf(*keeper), "Succession") : nullptr;
  if (!home) return nullptr;
  std::unique_ptr<State> state(new State{Cloner(left), former->id, keeper, {}});
  former->father ? state->cloner.MatchReferences(*former, *keeper)
                 : state->cloner.MatchOwnElements(*former, *keeper);
  state->NoteEntriesInto(*former, *keeper, home);
  if (former->father) {
    Cloner all;
    all.MatchReferences(*former, *keeper);
    state->original = &all.Clone(*former, former->reference, keeper->reference, *home);
    state->CloneCopiesOf(*former, *keeper, home);
    State::Reaim(state->cloner, *former, keeper);
    State::Reaim(all, *former, state->original);
    World::Get().idsInClipboard.insert(former->id);
  }
  return std::unique_ptr<const KIVSpecSuccession>(new KIVSpecSuccession(std::move(state)));
}

std::unique_ptr<const KIVSpecSuccession> KIVSpecSuccession::PassOn(KIVISpecObject* successor,
                                                                   bool asItWas) const {
  const State& kept = *m_state;
  std::unique_ptr<State> state(new State{{}, kept.id, AsLiveFeature(successor), {}});
  if (state->successor) {
    kept.original ? state->cloner.MatchReferences(*kept.successor, *state->successor)
                  : state->cloner.MatchOwnElements(*kept.successor, *state->successor);
  }
  state->identities = kept.cloner.MatchesWith(state->cloner);
  if (asItWas && state->successor && kept.original && kept.original->IsAlive()) {
    state->TakeDataOf(*kept.original);
  }
  state->TakeCopiesAndUsersOf(kept);
  State::Reaim(state->cloner, *kept.successor, state->successor);
  return std::unique_ptr<const KIVSpecSuccession>(new KIVSpecSuccession(std::move(state)));
}

KIVSpecSuccession::~KIVSpecSuccession() {
  const WholeChange whole(/*canBeRefused=*/false);
  if (m_state->original) {
    auto& inClipboard = World::Get().idsInClipboard;
    inClipboard.erase(inClipboard.find(m_state->id));
  }
  for (const State::Copy& copy : m_state->copies) {
    if (copy.clone->IsAlive() && !copy.clone->father) Delete(*copy.clone);
  }
}

KIVISpecObject_var KIVSpecSuccession::Successor() const {
  return KIVISpecObject_var(m_state->successor);
}

void KIVSpecSuccession::TakeIdentity() const {
  Feature& successor = *m_state->successor;
  HandOver(m_state->id, successor);
  for (const auto& [former, present] : m_state->identities) {
    Feature* const element = StoreOf(successor)->members.Find(present.number);
    if (element && element->id == present) HandOver(former, *element);
  }
}

void KIVSpecSuccession::TakePlaces() const {
  const FollowingChange following;
  for (const State::Copy& copy : m_state->copies) {
    State::PutInPlace(*copy.clone, *copy.father, copy.isReopened);
  }
  // Closed documents name elements by their identities.
  for (const auto& [former, heir] : m_state->elements) {
    if (heir && IsPresent(*heir)) HandOver(former, *heir);
  }
  for (const State::Entry& entry : m_state->entries) State::Redirect(entry);
  std::set<KIVFeatureId> identities{m_state->id};
  for (const auto& [former, present] : m_state->identities) identities.insert(former);
  // What assemblies above have said of the inside of a component waits until that is in its place.
  if (m_state->successor->father) ReattachCopiesThatAwait(identities);
  FollowLooseLinks();
  for (const State::Entry& entry : m_state->entries) State::GoOnWatching(entry);
}
