#include "platform/feature/store/Store.h"

#include <pthread.h>

#include <cstring>

#include "platform/feature/store/Life.h"
#include "platform/feature/store/Update.h"
#include "platform/system/KIVUuid.h"

namespace kiv_feature {
namespace {

std::uint32_t Scramble(std::uint64_t bits) {  // SplitMix64
  bits = (bits ^ (bits >> 30)) * 0xBF58476D1CE4E5B9;
  return std::uint32_t((bits ^ (bits >> 27)) * 0x94D049BB133111EB >> 32);
}

/// A random number for KIVFeatureId::birth. The generator is seeded anew for each document, and
/// after a fork, so no two processes give the same ones.
std::uint32_t NewBirth(bool isFirstOfDocument) {
  static std::uint64_t state = 0;
  [[maybe_unused]] static const int once = pthread_atfork(nullptr, nullptr, [] { state = 0; });
  if (isFirstOfDocument || state == 0) std::memcpy(&state, KIVUuid().GetBytes(), sizeof state);
  return Scramble(state += 0x9E3779B97F4A7C15);
}

/// The `birth` (KIVFeatureId) of a feature that the start-up of a document makes. Until the
/// document is saved, each open makes the feature again, and other documents may have saved links
/// to it meanwhile. So its birth is not random: it is computed from the file, and from the
/// feature's type and father.
std::uint32_t BirthAtStartUp(const Feature& feature, const Feature& latest) {
  std::uint64_t bits = latest.id.birth;
  const auto add = [&](std::uint64_t part) { bits = (bits ^ part) * 0x100000001B3; };
  for (const unsigned char letter : std::string_view(feature.type->name)) add(letter);
  if (feature.father) add(feature.father->id.birth);
  return Scramble(bits);
}

bool HasOwnData(const Feature& copy) {
  const auto saysSomething = [](const Slot& slot) { return slot.state != 0; };
  return copy.hasOwnName || copy.mark != Mark::None || copy.updateStamp != 0 ||
         std::any_of(copy.Slots().begin(), copy.Slots().end(), saysSomething);
}

bool ShouldBeStored(const Feature& feature) {
  if (feature.life == Life::Gone) return false;
  if (feature.isCopy && feature.isRemoved) return LifeAllowed(feature) < Life::Removed;
  if (feature.life == Life::Removed) return false;
  return !feature.isCopy || feature.anchors > 0 || HasOwnData(feature);
}

/// Call this when `feature` begins or ceases to be stored. Records name only stored features, so
/// the next save writes the records anew that may name this one.
void NoteUsersChanged(const Feature& feature) {
  const Store* const store = StoreOf(feature);
  const auto note = [store](Feature& user) {
    if (user.isStored && StoreOf(user) == store) NoteChanged(user);
  };
  if (feature.father && !feature.isCopy) note(*feature.father);
  for (const Pointer* pointer : PointersAt(feature)) {
    if (pointer->isInUse) note(*pointer->holder);
  }
  ForEachInstance(feature, [&](Feature& instance) {
    if (!instance.isCopy) note(instance);
  });
}

void AppendUnnumberedCopies(const Feature& father, HeldList& list) {
  for (Held& copy : CopiesBelow(father)) {
    if (copy->id.number) continue;
    list.push_back(copy);
    AppendUnnumberedCopies(*copy, list);
  }
}

void SingleOutWithReferences(Feature* feature) {
  for (; feature && !feature->isSingledOut; feature = feature->reference) {
    feature->isSingledOut = true;
  }
}

/// Call this when the feature got a number: sets `wasNumbered` on it, on its references, and on the
/// fathers of those that are copies.
void NoteNumbered(Feature& feature) {
  SingleOut(feature);
  for (Feature* level = &feature; level && !level->wasNumbered; level = level->reference) {
    level->wasNumbered = true;
    if (level->isCopy && level->father) NoteNumbered(*level->father);
  }
}

/// The key with which the start-up of the feature declares the attribute of the key `former`. Gives
/// `former` itself when the feature has a slot for the declared key already: a program may have
/// written that while the start-up was missing.
const Key* Declared(const Feature& feature, const Key* former) {
  const Key& key = feature.type->KeyFor(former->name, former->kind, former->isList);
  return feature.FindSlot(key) ? former : &key;
}

void TakeDeclaredKeys(Feature& feature) {
  for (Slot& slot : feature.Slots()) {
    slot.key = Declared(feature, slot.key);
    if (slot.Pointers()) slot.Pointers()->ForEach([&](Pointer& each) { each.key = slot.key; });
    if (slot.Elements()) slot.Elements()->ForEach([&](Feature& each) { each.role = slot.key; });
  }
  feature.copies.ForEach([&](Feature& copy) {
    copy.role = &feature.type->KeyFor(copy.role->name, copy.role->kind, copy.role->isList);
  });
}

}  // namespace

MemberList& Container::MembersLike(const Feature& feature) {
  for (Kind& kind : kinds) {
    if (kind.lateType == feature.type->lateType) return kind.members;
  }
  return kinds.emplace_back(Kind{feature.type->lateType, {}}).members;
}

World& World::Get() {
  static World& world = *new World;
  return world;
}

Store* StoreOf(const KIVDocument* document) {
  World& world = World::Get();
  for (Store* store : std::exchange(world.newStores, {})) {
    store->document = store->host->GetDocument();
    world.stores[store->document] = store;
  }
  const auto found = world.stores.find(document);
  return found == world.stores.end() ? nullptr : found->second;
}

Container* AsContainer(const KIVBaseUnknown* object) {
  const auto& containers = World::Get().containers;
  const auto found = object ? containers.find(object->GetImpl()) : containers.end();
  return found == containers.end() ? nullptr : found->second;
}

HeldList AllFeaturesOf(const Store& store) {
  HeldList features;
  features.reserve(store.members.Size());
  store.members.ForEach([&](Feature& feature) {
    features.emplace_back(&feature);
    AppendUnnumberedCopies(feature, features);
  });
  return features;
}

void Number(Feature& feature) {
  if (feature.id.number) return;
  if (feature.father) Number(*feature.father);
  Store& store = *StoreOf(feature);
  KIV_ASSERT(store.nextNumber != UINT32_MAX);
  const Feature* const latest = store.isRecording ? nullptr : store.members.Last();
  feature.id = {store.nextNumber,
                latest ? BirthAtStartUp(feature, *latest) : NewBirth(store.nextNumber == 1)};
  ++store.nextNumber;
  Enlist(feature);
}

void ExchangeIds(Feature& feature, KIVFeatureId id, std::uint32_t birthOfOther) {
  Store& store = *StoreOf(feature);
  const KIVFeatureId former = feature.id;
  if (former == id) return;
  Feature* const present = store.members.Find(id.number);
  Feature* const other = present == &feature ? nullptr : present;
  if (other) Unlist(*other);
  Unlist(feature);
  feature.id = id;
  Enlist(feature);
  if (other) {
    feature.isInFile |= other->isInFile;
    other->id = {former.number, birthOfOther};
    Enlist(*other);
  }
  store.nextNumber = std::max(store.nextNumber, id.number + 1);

  if (store.keepsChanges) store.changed.insert(store.changed.end(), {former.number, id.number});
  for (Feature* const each : {&feature, other}) {
    if (!each) continue;
    each->isChanged = store.keepsChanges;
    NoteUsersChanged(*each);
  }
}

void Enlist(Feature& feature) {
  StoreOf(feature)->members.Insert(feature);
  feature.container->MembersLike(feature).Insert(feature);
  NoteNumbered(feature);
}

void Unlist(Feature& feature) {
  StoreOf(feature)->members.Erase(feature);
  feature.container->MembersLike(feature).Erase(feature);
}

void Retype(Feature& feature, const StartUp& type) {
  const bool isListed = feature.id.number != 0;
  const bool isSuspect = ClearSuspicion(feature);
  if (isListed) Unlist(feature);
  feature.SetType(type);
  if (isListed) Enlist(feature);
  if (isSuspect) Suspect(feature);
  TakeDeclaredKeys(feature);
  NoteChanged(feature);
}

void NoteChanged(Feature& feature) {
  Store* const store = StoreOf(feature);
  if (!store || !store->keepsChanges || feature.isChanged || !feature.id.number) return;
  store->changed.push_back(feature.id.number);
  feature.isChanged = true;  // Only now: a feature that is marked and not listed is never saved.
}

void Restate(Feature& feature) {
  const bool isStored = ShouldBeStored(feature);
  if (isStored == feature.isStored) return;
  feature.isStored = isStored;
  if (isStored) Number(feature);

  const int change = isStored ? 1 : -1;
  CountUse(feature, feature.father, change);
  if (!feature.isCopy) CountUse(feature, feature.reference, change);
  for (const Slot& slot : feature.Slots()) {
    if (const PointerList* const pointers = slot.Pointers()) {
      pointers->ForEach([&](Pointer& pointer) { CountUse(feature, pointer.target, change); });
    }
  }
  const Store& store = *StoreOf(feature);
  if (!store.keepsChanges) return;
  // The user undoes a step in another document, and this feature is to be stored again. Its own
  // document was saved without it meanwhile, and so has an unsaved change now.
  if (isStored && !feature.isInFile && KIVSpecGetUndoRedoMode()) {
    store.host->MarkOutdatedByLoad();
  }
  NoteChanged(feature);
  NoteUsersChanged(feature);
}

void CountUse(const Feature& holder, Feature* target, int change) {
  if (!target) return;
  Store& store = *StoreOf(holder);
  Store* const targetStore = StoreOf(*target);
  if (targetStore == &store) {
    target->anchors += change;
    if (target->isCopy) Restate(*target);
  } else if (store.host && !target->IsStartUp()) {
    KIVPointedDocument* const entry =
        targetStore ? EntryFor(store, *targetStore) : target->rare->standIn->link.document;
    if (entry) store.host->CountLinks(entry, change);
  }
}

void SetInUse(Pointer& pointer, bool isInUse) {
  pointer.isInUse = isInUse;
  if (pointer.holder->isStored) CountUse(*pointer.holder, pointer.target, isInUse ? 1 : -1);
}

void Retarget(Pointer& pointer, Feature* target) {
  Feature* const old = pointer.target;
  pointer.Aim(target);
  if (!pointer.isInUse || !pointer.holder->isStored) return;
  CountUse(*pointer.holder, target, 1);
  CountUse(*pointer.holder, old, -1);
}

void NoteTelling(Feature& feature) {
  for (Feature* level = &feature; level; level = level->father) {
    for (Feature* each = level; each && each->isCopy && !each->isNoted; each = each->reference) {
      each->isNoted = true;
    }
    SingleOut(*level);
  }
}

void SingleOut(Feature& feature) {
  SingleOutWithReferences(feature.isCopy ? &feature : feature.reference);
}

bool KeepSingledOut(Feature& feature, const std::function<bool(Feature&)>& isNeeded) {
  if (!feature.isSingledOut) return false;
  bool stays = feature.isCopy && (feature.wasNumbered || feature.isNoted);
  if (feature.instances) {
    InstanceList::Hint hint;
    std::int64_t serial = 0;
    while (Feature* const next = feature.instances->alive.From(serial, hint)) {
      serial = next->serial + 1;
      stays |= KeepSingledOut(*next, isNeeded) || !next->isCopy;
    }
    // One that was removed may come back, with its mark.
    feature.instances->others.ForEach([&](const Feature& each) { stays |= each.isSingledOut; });
  }
  feature.isSingledOut = stays || (feature.isCopy && isNeeded(feature));
  return feature.isSingledOut;
}

void SetReference(Feature& feature, Feature* reference) {
  Feature* const old = feature.reference;
  if (old == reference) return;
  if (feature.isCopy && !reference) feature.name = feature.Name();
  if (old) ListAmongInstances(feature).Erase(feature);
  feature.reference = reference;
  Blanks::NoteChange(feature);
  if (reference) ListAmongInstances(feature).Insert(feature);
  if (reference && feature.wasNumbered) NoteNumbered(*reference);
  if (reference && feature.isNoted) NoteTelling(*reference);
  if (feature.wasNumbered || feature.isSingledOut) {
    feature.isSingledOut |= feature.isCopy;
    SingleOutWithReferences(reference);
  }
  if (!feature.isStored || feature.isCopy) return;
  CountUse(feature, reference, 1);
  CountUse(feature, old, -1);
}

InstanceList& ListAmongInstances(const Feature& feature) {
  Instances& instances = feature.reference->MakeInstances();
  return feature.IsAlive() ? instances.alive : instances.others;
}

KIVPointedDocument* EntryFor(Store& holder, Store& target) {
  if (const auto known = holder.entries.find(&target); known != holder.entries.end()) {
    return known->second;
  }
  KIVPointedDocument* const entry = holder.host->GetEntry(target.owner.GetDocument());
  holder.entries.emplace(&target, entry);
  target.users.push_back(&holder);
  return entry;
}

}  // namespace kiv_feature
