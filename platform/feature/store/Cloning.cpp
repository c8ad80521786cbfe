/*
 * Clones features, turns pointers to replacements, and finds the element of a clone that
 * corresponds to one of its original. A clone gathers what the source and its references up to a
 * base hold: CopyData writes the values, then the own elements, then the data of copies, and is
 * called again for what lies below. Each call notes a pair of source and clone. Pointers are not
 * turned to clones on the way; ReaimOwnPointers does that once the pairs are complete. Searches in
 * a clone rely on heirs, which copying or an earlier MatchReferences or MatchOwnElements provides,
 * and fall back on origins and names.
 */
#include "platform/feature/store/Cloning.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVSpecCloning.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Plugging.h"
#include "platform/feature/store/Update.h"
#include "platform/feature/store/Values.h"
#include "platform/system/KIVSessionState.h"

namespace kiv_feature {
namespace {

/// The feature and its references up to `base`, which is left out.
Levels LevelsOf(Feature& feature, const Feature* base) {
  Levels levels;
  // The nearest level comes first. The list is empty if the feature is itself the base, and it
  // ends early at a reference that is no longer present.
  for (Feature* level = &feature; level && level != base && IsPresent(*level);) {
    levels.push_back(level);
    level = level->reference;
  }
  return levels;
}

/// The key by which `to` has the attribute. It is another one than `key` when the start-up of `to`
/// does not list that.
const Key& KeyOn(const Feature& to, const Key& key) {
  return to.type->Lists(key) ? key : to.type->KeyFor(key.name, key.kind, key.isList);
}

/// The feature below `father` that corresponds to `shown`, a feature below another father: the one
/// with the same origin, else with the same name.
Feature* SameBelow(Feature& father, const Feature& shown) {
  Feature* const same = ElementByOrigin(father, shown.Origin());
  if (same || !father.IsAlive() || shown.Name().IsEmpty()) return same;
  return ShownByName(father, KeyOn(father, *shown.role), shown.Name());
}

/// What `replace` gives for the target. If that is null and the target is a copy: the corresponding
/// copy below the replacement of its father.
Feature* Replacement(Feature& target, const Replace& replace) {
  if (Feature* const replaced = replace(target)) return replaced;
  Feature* const father = target.isCopy ? Replacement(*target.father, replace) : nullptr;
  Feature* const same = father ? ElementByOrigin(*father, target.Origin()) : nullptr;
  return same && same->IsAlive() ? same : nullptr;
}

// Writes one attribute of the clone from the slot that supplies its value, or only the declaration
// if `value` is null. The stamp goes along, so WriteSlot does not give a new one.
void CopyValue(Feature& from, const Key& key, const Slot* value, std::uint8_t declaration,
               Feature& to) {
  Slot slot = NewSlot(to, KeyOn(to, key), declaration);
  if (value) {
    slot.state |= value->state & (Slot::kHasValue | Slot::kUnset);
    slot.stamp = value->stamp;
  }
  if (slot.state & Slot::kHasValue) {
    if (key.HoldsTexts()) slot.Fill(value->Plain<KIVUnicodeString>());
    if (key.HoldsIntegers()) slot.Fill(value->Plain<std::int32_t>());
    if (key.kind == tk_double) slot.Fill(value->Plain<double>());
  }
  if ((slot.state & Slot::kHasValue) && key.Points()) {
    for (Feature* target : TargetsFor(from, key, *StoreOf(to))) {
      // A feature that points to itself must have a clone that points to itself, not to the
      // source. A clone with a reference gets no such slot at all.
      if (key.isSelf && target == &from && &from != &to) {
        if (to.reference) return;
        target = &to;
      }
      PointerList& list = slot.MakePointers();
      list.InsertAt(list.Size(), *new Pointer(&to, slot.key, target));
    }
  }
  // A slot without any state bit says nothing, so none is written.
  if (slot.state != 0) WriteSlot(to, std::move(slot));
}

/// The container for the clone of `element` below `to`: that of `to` or, when the element lies in
/// another container than its father, as an extension does, the one of the same name in the
/// document of `to`.
Container& ContainerFor(const Feature& element, const Feature& to) {
  if (element.container == element.father->container) return *to.container;
  Container* const apart = ApplicativeContainer(*StoreOf(to), NameOf(*element.container));
  return apart ? *apart : *to.container;
}

// The identity as one integer, to serve as a key in the maps of heirs. MatchesWith casts it back,
// so the conversion must stay free of loss.
std::uint64_t KeyOf(KIVFeatureId id) { return std::bit_cast<std::uint64_t>(id); }

}  // namespace

bool IsPresent(const Feature& feature) { return feature.container && feature.life < Life::Removed; }

// Still present, yet not alive. Such elements are cloned from themselves, since no counterpart is
// looked up for them, and they are not subject to the keys that stay behind.
bool IsUnseen(const Feature& feature) { return !feature.IsAlive() && IsPresent(feature); }

// Turns the pointers in the feature's own slots, and then its dependencies, to what `replace`
// gives. Targets without a replacement stay, and so do those whose replacement is a start-up.
// Elements below the feature are not entered.
void ReaimOwnPointers(Feature& feature, const Replace& replace) {
  // The keys are gathered first because WriteTargets changes the slots over which this loop runs.
  std::vector<const Key*> keys;
  for (const Slot& slot : feature.Slots()) {
    if (slot.Pointers()) keys.push_back(slot.key);
  }
  for (const Key* key : keys) {
    std::vector<Feature*> targets = TargetsFor(feature, *key, *StoreOf(feature));
    bool changes = false;
    for (Feature*& target : targets) {
      Feature* const replaced =
          target && target->IsAlive() ? Replacement(*target, replace) : nullptr;
      if (!replaced || replaced == target || replaced->IsStartUp()) continue;
      target = replaced;
      changes = true;
    }
    if (!changes) continue;
    WriteTargets(feature, *key, targets);
    // Once its own self pointer leads to itself, the feature has to stand without a reference.
    if (key->isSelf && targets.front() == &feature) BecomeStartUp(feature);
  }
  if (!feature.rare) return;
  // Copied out beforehand, since removing and adding dependencies would disturb a loop over the
  // inputs. Held keeps hold of each input meanwhile.
  std::vector<std::pair<const Key*, Held>> watched;
  for (const auto& [name, input] : feature.rare->inputs) {
    watched.emplace_back(name.second, input.feature);
  }
  for (const auto& [key, input] : watched) {
    Feature* const replaced = input->IsAlive() ? Replacement(*input, replace) : nullptr;
    if (!replaced || replaced == input || replaced->IsStartUp()) continue;
    RemoveDependency(feature, *input, key);
    AddDependency(feature, *replaced, key);
  }
}

/// The elements of a reference, each with the corresponding element of a clone of that reference.
struct Cloner::Matches {
  Held original, clone;
  // Mutable because HeirOf may complete the matches later, while cloners share them as const.
  mutable Heirs heirs;
  mutable bool isWhole = true;  ///< See MatchOwnElements.
};
// The weak pointer keeps nothing alive: the matches can be used again only while some cloner still
// holds them.
struct Cloner::LatestMatches {
  std::weak_ptr<const Matches> matches;
};

Cloner::Cloner(const KIVListValKIVISpecAttrKey_var& left) {
  for (const KIVISpecAttrKey_var& key : left) m_left.insert(AsKey(key));
}

// The clone has no father yet; the caller puts it in its place. Its type is that of the new
// reference, if that has one, which may differ from the type of the source.
Feature& Cloner::Clone(Feature& source, const Feature* base, Feature* reference,
                       Container& container) {
  const StartUp& type = reference && reference->type ? *reference->type : *source.type;
  Feature& clone = Create(type, reference, container, source.Name());
  CopyData(source, base, clone);
  return clone;
}

// Copies what `from` shows above `base` into `to`. Both may be the same feature: then what it
// inherits becomes its own, as BecomeStartUp needs.
void Cloner::CopyData(Feature& from, const Feature* base, Feature& to) {
  m_pairs.emplace_back(&from, &to);
  if (KeepsAllOf(from) && !from.isCopy) m_heirs.emplace(KeyOf(from.id), to.id);
  const Levels levels = LevelsOf(from, base);
  CopyValues(levels, to);
  std::unordered_map<const Key*, int> counts;
  // From the farthest level to the nearest, with counts that run on, so inherited elements come
  // first. If the far level has two elements in an attribute and the near one has one, they get
  // the indexes 0, 1 and 2. The own elements of `to` are there already when it is copied onto
  // itself.
  for (auto level = levels.rbegin(); level != levels.rend(); ++level) {
    if (*level != &to) CloneOwnElements(from, **level, to, counts);
  }
  if (&from == &to) return;
  CopyDataOfCopies(levels, to);
  TakeUpdateState(from, to);
}

// Prepares the search for elements that were made from `from.reference` and have to be found below
// an instance of `to.reference`. Without two different references there is nothing to match.
void Cloner::MatchReferences(const Feature& from, const Feature& to) {
  Feature *const original = from.reference, *const clone = to.reference;
  if (!original || !clone || original == clone) return;
  // Kept for the next call: callers mostly pass the instances of one reference one after the
  // other.
  std::weak_ptr<const Matches>& latest = KIVSessionState<LatestMatches>().matches;
  m_matches = latest.lock();
  if (m_matches && m_matches->original == original && m_matches->clone == clone) return;
  const auto matches = std::make_shared<Matches>(Matches{original, clone, {}});
  Match(*original, *clone, matches->heirs);
  latest = m_matches = matches;
}

// Compares only what the two features hold themselves, which is cheaper. HeirOf makes up for the
// references when it first misses an identity.
void Cloner::MatchOwnElements(Feature& original, Feature& clone) {
  m_matches = std::make_shared<Matches>(Matches{&original, &clone, {}, /*isWhole=*/false});
  Match(original, clone, m_matches->heirs, /*entersReferences=*/false);
}

// Joins two steps of cloning: if this cloner matches element 1 with clone 2, and `next` has 3 as
// the heir of 2, the result holds the pair 1 and 3. Elements without an heir in `next` are left
// out.
std::vector<std::pair<KIVFeatureId, KIVFeatureId>> Cloner::MatchesWith(const Cloner& next) const {
  std::vector<std::pair<KIVFeatureId, KIVFeatureId>> matches;
  if (!m_matches) return matches;
  for (const auto& [element, clone] : m_matches->heirs) {
    const KIVFeatureId heir = next.HeirOf(clone);
    if (heir.number) matches.emplace_back(std::bit_cast<KIVFeatureId>(element), heir);
  }
  return matches;
}

Feature* Cloner::Same(Feature& father, const Feature& shown) const {
  Feature* const same = SameByOrigin(father, shown);
  return same ? same : SameBelow(father, shown);
}

// Goes up from `below` to `source` and comes back down on the side of the clone. `below` must
// therefore be the source or lie beneath it. Copies are found by correspondence, own elements by
// their index, so the lists must still have the same order.
Feature* Cloner::SameInClone(Feature& clone, const Feature& source, const Feature& below) const {
  if (&below == &source) return &clone;
  Feature* const father = SameInClone(clone, source, *below.father);
  if (!father || below.isCopy) return father ? Same(*father, below) : nullptr;
  const ElementList* const own = father->OwnElements(*below.role);
  const int index = below.father->OwnElements(*below.role)->IndexOf(below);
  return own && index < own->Size() ? &own->At(index) : nullptr;
}

bool Cloner::StaysBehind(const Key& key, const Feature& holder) const {
  return m_left.contains(&key) && !KeepsAllOf(holder);
}

bool Cloner::StaysBehind(const Feature& element) const {
  return StaysBehind(*element.role, element) && !IsUnseen(element);
}

// True for a feature outside the store `m_changed`. The keys to leave behind do not apply to it,
// and CopyData notes heirs for it. Without `m_changed` this is false throughout.
bool Cloner::KeepsAllOf(const Feature& feature) const {
  return m_changed && m_changed != StoreOf(feature);
}

Feature* Cloner::SameByOrigin(Feature& father, const Feature& shown) const {
  const KIVFeatureId heir = HeirOf(shown.Origin());
  Feature* const same = heir.number ? ElementByOrigin(father, heir) : nullptr;
  return same ? same : ElementByOrigin(father, shown.Origin());
}

std::vector<const Key*> Cloner::KeysToCopy(const Levels& levels) const {
  std::vector<const Key*> keys;
  // The sync stamp counts as seen from the start, so it is never copied.
  std::unordered_set<const Key*> seen = {&SyncStampKey()};
  bool standsForIt = true;
  for (const Feature* level : levels) {
    for (const Slot& slot : level->Slots()) {
      // Attributes that are not public are taken from the feature itself and, as long as the
      // levels so far are copies, from the next one. For a copy of an element with a reference,
      // that means the copy and the element, but not the reference.
      const bool counts = slot.state != 0 && (standsForIt || slot.key->IsPublic());
      // The insertion comes last in the condition: a key passed over on one level may still be
      // taken from a farther one.
      if (counts && !StaysBehind(*slot.key, *level) && seen.insert(slot.key).second)
        keys.push_back(slot.key);
    }
    standsForIt &= level->isCopy;
  }
  return keys;
}

void Cloner::CopyValues(const Levels& levels, Feature& to) const {
  for (const Key* key : KeysToCopy(levels)) {
    std::uint8_t declaration = 0;
    const Slot* value = nullptr;
    for (const Feature* level : levels) {
      const Slot* const slot = level->FindSlot(*key);
      if (!slot) continue;
      // Levels add up their declarations until one brings a quality; from then on farther levels
      // contribute only kAdded.
      declaration |=
          slot->state & (declaration & Slot::kHasQuality ? Slot::kAdded : Slot::kDeclaration);
      // The nearest level with a value or an unset mark decides. An attribute unset there stays
      // unset in the clone, even if a farther level has a value.
      if (!value && (slot->state & (Slot::kHasValue | Slot::kUnset))) value = slot;
    }
    CopyValue(*levels.front(), *key, value, declaration, to);
  }
}

// Clones the elements that `level` owns in the form in which `from` shows them, so changes made in
// copies on nearer levels are included. Elements that `from` no longer shows are skipped. Copies
// are left to CopyDataOfCopies.
void Cloner::CloneOwnElements(Feature& from, Feature& level, Feature& to,
                              std::unordered_map<const Key*, int>& counts) {
  for (const Held& element : ChildrenOf(level)) {
    if (element->isCopy || !IsPresent(*element) || StaysBehind(*element)) continue;
    Feature* const shown = IsUnseen(*element) ? element.Get() : Counterpart(from, *element);
    const bool isShown = shown && (IsUnseen(*shown) ||
                                   IndexAmongShown(from, *element->role, *shown, IN_SESSION) >= 0);
    if (!isShown) continue;
    Feature* const reference = Transfer(*StoreOf(level), element->reference, *StoreOf(to));
    // With the element's own reference as base, the copies from `shown` down to the element merge
    // into one clone, which keeps a reference of its own.
    Feature& clone = Clone(*shown, element->reference, reference, ContainerFor(*element, to));
    const Key& role = KeyOn(to, *element->role);
    PutIn(clone, to, role, counts[&role]++);
  }
}

// Carries over what the levels have changed in copies of elements of the base. The clone must have
// its reference by now, as that is what gives it copies to write to.
void Cloner::CopyDataOfCopies(const Levels& levels, Feature& to) {
  if (levels.empty()) return;
  const Feature* const base = levels.back()->reference;
  std::unordered_set<const Feature*> seen;
  for (auto level = levels.rbegin(); level != levels.rend(); ++level) {
    for (const Held& copy : CopiesBelow(**level)) {
      if (StaysBehind(*copy) || !copy->isStored || !IsPresent(*copy)) continue;
      // When the element of a copy is removed or not loaded, the instances of the copy's father
      // do not show the copy. So its data is read from the copy itself.
      const bool isAway =
          copy->life == Life::Absent || (IsUnseen(*copy) && ChainBreaksOff(**level));
      Feature* const shown = isAway ? copy.Get() : Counterpart(*levels.front(), *copy);
      // Copies on several levels can lead to the same shown element, whose data is to be copied
      // once.
      if (!shown || !seen.insert(shown).second) continue;
      Feature* last = copy;
      // Follows the copies down to the one made directly from an element of the base. If the walk
      // ends at an element that is no copy, a level in between owns it, and CloneOwnElements has
      // cloned it with these changes.
      while (last->isCopy && last->reference && last->reference->father != base) {
        last = last->reference;
      }
      if (isAway || last->isCopy)
        CopyDataOfCopy(*shown, isAway ? copy->reference : last->reference, to);
    }
  }
}

void Cloner::CopyDataOfCopy(Feature& shown, const Feature* element, Feature& to) {
  const Key& role = KeyOn(to, *shown.role);
  // An element that merely has the name of a removed one does not correspond to it.
  const bool isRemoved = shown.life == Life::Absent;
  Feature* same = isRemoved ? SameByOrigin(to, shown) : Same(to, shown);
  // Where the chain of `to` cannot supply the copy, one is made from the start-up and notes the
  // origin, so that the data is not lost.
  if (!same && (KeepsAllOf(to) || ChainBreaksOff(to))) {
    same = &Create(*shown.type, shown.type->feature, *to.container, shown.Name());
    PutInAsCopy(*same, to, role, shown.Origin());
  }
  if (!same || !same->isCopy || !IsPresent(*same)) return;
  if (shown.hasOwnName) WriteName(*same, shown.name);
  CopyData(shown, element, *same);
}

// Pairs what both sides hold at the same place: targets without a father, and elements by index.
// Lists of different length, say three and two, are passed over, since their positions prove
// nothing.
void Cloner::Match(const Feature& from, const Feature& to, Heirs& heirs, bool entersReferences) {
  if (&from == &to) return;
  for (const Slot& slot : from.Slots()) {
    const Slot* const twin = slot.Pointers() ? to.FindSlot(*slot.key) : nullptr;
    const int count = twin && twin->Pointers() ? twin->Size() : 0;
    for (int i = 0; i < count && count == slot.Size(); ++i) {
      const Feature *const target = slot.Pointers()->At(i).target,
                           *const clone = twin->Pointers()->At(i).target;
      if (!target || !clone || target->father || clone->father || target == clone) continue;
      // An identity already noted is not entered again, which also ends the recursion when
      // pointers form a circle.
      if (heirs.emplace(KeyOf(target->id), clone->id).second) {
        Match(*target, *clone, heirs, entersReferences);
      }
    }
    const ElementList* const elements = slot.Elements();
    const ElementList* const same = elements ? to.OwnElements(*slot.key) : nullptr;
    if (!same || same->Size() != elements->Size()) continue;
    for (int i = 0; i < same->Size(); ++i) {
      const Feature &element = elements->At(i), &clone = same->At(i);
      if (!heirs.emplace(KeyOf(element.id), clone.id).second) continue;
      Match(element, clone, heirs, entersReferences);
      if (entersReferences && element.reference && clone.reference) {
        Match(*element.reference, *clone.reference, heirs);
      }
    }
  }
}

// Looks among the heirs noted while copying, then among the matches. The result has number 0 if
// there is none.
KIVFeatureId Cloner::HeirOf(KIVFeatureId element) const {
  if (const auto own = m_heirs.find(KeyOf(element)); own != m_heirs.end()) return own->second;
  if (!m_matches) return {};
  Heirs& heirs = m_matches->heirs;
  const auto heir = heirs.find(KeyOf(element));
  if (heir != heirs.end()) return heir->second;
  // The exchange marks the matches as whole before they are made anew, so the call below cannot
  // come back here a second time.
  if (std::exchange(m_matches->isWhole, true)) return {};
  // Needed because Match does not enter pairs that are noted already, and would thus never reach
  // their references.
  heirs.clear();
  Match(*m_matches->original, *m_matches->clone, heirs);
  return HeirOf(element);
}

// Makes the feature independent of its reference. An instance first takes over all that it
// inherits, and pointers to inherited elements go on to the new own ones.
void BecomeStartUp(Feature& feature) {
  if (feature.isCopy || !feature.reference) return;
  if (feature.IsInstance()) {
    EndOfChain(feature);
    Cloner cloner;
    cloner.CopyData(feature, nullptr, feature);
    std::unordered_map<const Feature*, Feature*> clones;
    for (const auto& [source, clone] : cloner.Pairs()) {
      if (source != &feature) clones.emplace(source, clone);
    }
    const Replace cloneOf = [&](Feature& source) {
      const auto found = clones.find(&source);
      return found == clones.end() ? nullptr : found->second;
    };
    for (const auto& [source, clone] : cloner.Pairs()) ReaimOwnPointers(*clone, cloneOf);
  }
  // Must come last: copying and the search for counterparts still go through the reference.
  WriteReference(feature, nullptr);
}

}  // namespace kiv_feature

using namespace kiv_feature;

// Returns null if the source is not live and writable, if a reference is given but not live, or if
// the container is missing or its store is closing.
KIVISpecObject_var KIVSpecClone(KIVISpecObject* sourceObject, KIVISpecObject* referenceObject,
                                KIVIContainer* containerObject, const KIVClonedPair& onPair) {
  Feature* const source = AsLiveFeature(sourceObject);
  Feature* reference = AsLiveFeature(referenceObject);
  if (!source || !source->IsWritable() || (referenceObject && !reference)) return nullptr;
  Container* const container = containerObject ? AsContainer(containerObject) : source->container;
  if (!container || container->store.isClosing) return nullptr;

  // What the clone gets from its reference need not be copied. If the source itself is given as
  // the reference, no level is left and the clone is a bare instance of it. With an unrelated
  // reference, only the source's own level is copied.
  const Feature* const base =
      reference && IsOrDerivesFrom(*source, reference) ? reference : source->reference;
  if (!reference) reference = Transfer(*StoreOf(*source), source->reference, container->store);
  if (!reference && source->isCopy) reference = source->type->feature;
  Cloner cloner;
  const KIVISpecObject_var clone = &cloner.Clone(*source, base, reference, *container);
  // Reported only when the whole clone stands, so the callback can look at any part of it.
  for (const auto& [from, to] : cloner.Pairs()) {
    if (onPair) onPair(KIVISpecObject_var(from), KIVISpecObject_var(to));
  }
  return clone;
}

// Treats the feature and its direct extensions; for other elements below it the caller has to call
// this again.
void KIVSpecReaim(KIVISpecObject* object,
                  const std::function<KIVISpecObject_var(KIVISpecObject*)>& replace) {
  Feature* const feature = AsLiveFeature(object);
  if (!feature || !feature->IsWritable()) return;
  const FollowingChange following;
  const Replace replacement = [&](Feature& target) {
    return AsLiveFeature(replace(KIVISpecObject_var(&target)));
  };
  ReaimOwnPointers(*feature, replacement);
  if (const ElementList* const extensions = feature->OwnElements(ExtensionsKey())) {
    extensions->ForEach([&](Feature& each) { ReaimOwnPointers(each, replacement); });
  }
}

// An empty `replace` is allowed and counts as giving no replacement.
HRESULT KIVSpecRebase(KIVISpecObject* instanceObject, KIVISpecObject* referenceObject,
                      const std::function<KIVISpecObject_var(KIVISpecObject*)>& replace) {
  Feature* const instance = AsLiveFeature(instanceObject);
  Feature* const reference = AsLiveFeature(referenceObject);
  if (!instance || !reference) return E_FAIL;
  return Rebase(*instance, *reference, [&](Feature& element) {
    return replace ? AsLiveFeature(replace(KIVISpecObject_var(&element))) : nullptr;
  });
}
