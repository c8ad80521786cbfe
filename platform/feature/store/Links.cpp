#include "platform/feature/store/Links.h"

#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/store/Plugging.h"
#include "platform/feature/store/Reattaching.h"
#include "platform/system/KIVSessionState.h"

namespace kiv_feature {
namespace {

Held NewStandIn(Store* holder, const KIVFeatureLink& link) {
  Held standIn = KIVNew<Feature>(nullptr, nullptr);
  standIn->life = standIn->fate = Life::Dormant;
  standIn->MakeRare().standIn = std::make_unique<StandIn>();
  StandInOf(*standIn).link = link;
  StandInOf(*standIn).holder = holder;
  return standIn;
}

std::string NameWithinDocument(const KIVFeatureLink& link) {
  std::string name = std::to_string(link.object.size()) + ':';
  for (const KIVFeatureId& id : link.object) {
    name.append(reinterpret_cast<const char*>(&id), sizeof id);
  }
  for (const KIVString& element : link.elements) name.append(element).push_back('\0');
  return name;
}

// Only such a link can be looked up by number in a store. One with element names has to be bound
// as an object, see ObjectBehind.
bool NamesFeature(const KIVFeatureLink& link) {
  return !link.object.empty() && link.elements.empty();
}

/// Ends the stand-in if it has neither instances nor pointers left.
void Retire(Store& holder, Feature& standIn) {
  // `rare` needs no test, as NewStandIn has made it.
  if (standIn.life == Life::Gone || HasInstances(standIn) || standIn.rare->firstPointer) return;
  const KIVFeatureLink& link = StandInOf(standIn).link;
  standIn.life = standIn.fate = Life::Gone;
  holder.standIns[link.document].erase(NameWithinDocument(link));
}

/// The instances of the stand-in become instances of the target. One that the target was itself
/// made from stays behind: no chain of references may close to a ring.
void MoveInstances(Feature& standIn, Feature& target) {
  HeldList moved = InstancesOf(standIn);
  std::erase_if(moved, [&](const Held& instance) { return IsOrDerivesFrom(target, instance); });
  for (const Held& instance : moved) SetReference(*instance, &target);
  for (const Held& instance : moved) Reattach(*instance);
  for (const Held& instance : moved) ThawIfLoadedFrozen(*instance);
}

void MovePointers(Feature& standIn, Feature& target) {
  for (Pointer* pointer : PointersAt(standIn)) {
    Retarget(*pointer, &target);
    pointer->wasBound = true;
  }
}

void ReportIfLost(Store& holder, StandIn& standIn, const Store* target) {
  // Only the first id counts, that of the feature at the top of the address. If {Line.1, Pump.1,
  // inlet} is not found but Line.1 is, nothing is reported.
  const KIVFeatureAddress stored = {standIn.link.object.front()};
  if (standIn.isDeleted || standIn.isReported) return;
  if (target && FindFeature(*target, stored, IN_SESSION)) return;
  standIn.isReported = true;
  holder.host->ReportLostObject(standIn.link.document);
}

/// The feature that the stand-in's link names. To find a copy, FindFeature binds the references
/// above the copy, and that may search for the target of this very link again. The inner search
/// then finds nothing.
Feature* FindTarget(const Store* store, StandIn& standIn, int flavor) {
  if (!store || standIn.isBeingFound) return nullptr;
  const KIVScopedValue finding(standIn.isBeingFound, true);
  return FindFeature(*store, standIn.link.object, flavor);
}

/// Whether `address`, by which the target was found, is still the one that a new link would have. A
/// feature that has become a copy since, or ceased to be one, is found by its number all the same.
bool IsNamedBy(const Feature& target, const KIVFeatureAddress& address) {
  // AddressOf gives one id for a feature that is no copy and at least two for a copy, so the
  // length settles the first case.
  return target.isCopy ? AddressOf(target) == address : address.size() == 1;
}

/// Call this when the target has another address than the stand-in's link: the next save writes the
/// pointers at the stand-in anew.
void NoteUsersOf(const Feature& standIn, Store& holder) {
  for (const Pointer* pointer : PointersAt(standIn)) {
    if (!pointer->isInUse || !pointer->holder->isStored) continue;
    NoteChanged(*pointer->holder);
    holder.host->MarkOutdatedByLoad();
  }
}

void Bind(Store& holder, Feature& standIn, int flavor) {
  StandIn& state = StandInOf(standIn);
  if (!state.link.document || !holder.host || holder.isClosing) return;
  const Held keep(&standIn);
  const KIVDocument* const document = holder.host->Follow(state.link.document, flavor);
  if (!document || standIn.life == Life::Gone) return;
  const Store* const store = StoreOf(document);
  if (store && store->isClosing) return;

  if (!NamesFeature(state.link)) {
    if (!HasInstances(standIn)) return;
    const KIVBaseUnknown_var object = ObjectBehind(holder, standIn, true, flavor);
    if (Feature* const target = AsLiveFeature(object)) MoveInstances(standIn, *target);
  } else if (const Held target = FindTarget(store, state, flavor)) {
    if (!IsNamedBy(*target, state.link.object)) NoteUsersOf(standIn, holder);
    MovePointers(standIn, *target);
    MoveInstances(standIn, *target);
  } else if (flavor != IN_SESSION && (HasInstances(standIn) || standIn.rare->firstPointer)) {
    ReportIfLost(holder, state, store);
  }
  // Does nothing while users remain, for instance an instance that MoveInstances left behind.
  Retire(holder, standIn);
}

/// A copy is Dormant while the chain of references of one of its fathers leads to a document that
/// is not loaded. This follows that chain, which may load the document.
void Wake(Feature& dormant, int flavor) {
  const Held keep(&dormant);
  bool& isBeingWoken = dormant.MakeRare().isBeingWoken;
  // The chain of a father may lead back to this copy; the mark ends such a circle.
  if (isBeingWoken || !dormant.father) return;
  const KIVScopedValue waking(isBeingWoken, true);
  // From the top down: a father has to be awake before its own chain can be followed.
  if (dormant.father->life == Life::Dormant) Wake(*dormant.father, flavor);
  // EndOfChain is called for its effect of binding the references on the way. `father` is tested
  // again because waking it may have changed the tree.
  if (dormant.father && dormant.father->IsAlive()) EndOfChain(*dormant.father, flavor);
}

void ForgetEntry(Store& holder, Store& target) {
  for (const auto& [name, standIn] : holder.standIns[holder.entries.at(&target)]) {
    // The file of the closed document may still have the object.
    StandInOf(*standIn).isDeleted = false;
  }
  holder.entries.erase(&target);
  std::erase(target.users, &holder);
}

HeldList StandInsOf(Store& holder, KIVPointedDocument* entry) {
  HeldList found;
  const auto collect = [&](const StandIns& standIns) {
    for (const auto& [name, standIn] : standIns) found.push_back(standIn);
  };
  if (!entry) {
    for (const auto& [each, standIns] : holder.standIns) collect(standIns);
  } else if (const auto known = holder.standIns.find(entry); known != holder.standIns.end()) {
    collect(known->second);
  }
  std::sort(found.begin(), found.end(), [](auto& a, auto& b) { return a->serial < b->serial; });
  return found;
}

}  // namespace

Feature& StandInFor(Store& holder, const KIVFeatureLink& link) {
  if (!link.document) return DeletedStandIn();
  Held& standIn = holder.standIns[link.document][NameWithinDocument(link)];
  if (!standIn) standIn = NewStandIn(&holder, link);
  return *standIn;
}

Feature& StandInFor(Store& holder, Feature& target, Cause cause) {
  // Within one document no link is needed: whatever pointed at the feature there has lost it for
  // good.
  if (StoreOf(target) == &holder) return DeletedStandIn();
  Feature& standIn = StandInFor(holder, LinkTo(holder, target));
  if (cause == Cause::Deletion) {
    StandInOf(standIn).isDeleted = true;
    // Keyed by serial, so a repeated deletion adds no second entry.
    World::Get().looseLinks.try_emplace(standIn.serial, &holder, &standIn);
  }
  return standIn;
}

// One for the whole session, in no store's table, and deliberately never destroyed. Having no
// holder it counts as lost, and with `isDeleted` set IsDead is true for it.
Feature& DeletedStandIn() {
  static const Held& standIn = *new Held(NewStandIn(nullptr, {}));
  StandInOf(*standIn).isDeleted = true;
  return *standIn;
}

const Feature* StandInForWhole(const Store& holder, KIVPointedDocument* entry) {
  const auto standIns = holder.standIns.find(entry);
  if (standIns == holder.standIns.end()) return nullptr;
  const auto whole = standIns->second.find(NameWithinDocument({}));
  return whole == standIns->second.end() ? nullptr : whole->second.Get();
}

// Climbs until it meets a feature that is no copy, which the store can find by number. For inlet"
// in Plant the levels are inlet", Pump.1' and Line.1, so the address is {Line.1, Pump.1, inlet};
// Plant itself is not part of it.
KIVFeatureAddress AddressOf(const Feature& feature) {
  KIVFeatureAddress address;
  for (const Feature* level = &feature; level; level = level->isCopy ? level->father : nullptr) {
    address.push_back(level->Origin());
  }
  std::reverse(address.begin(), address.end());
  return address;
}

KIVFeatureLink LinkTo(Store& holder, const Feature& target) {
  if (target.IsStandIn()) return StandInOf(target).link;
  Store* const store = StoreOf(target);
  if (!store || !holder.host) return {};
  return {EntryFor(holder, *store), AddressOf(target), {}};
}

_SEQUENCE_octet LinkBytes(Store& holder, const Feature& target) {
  if (target.IsStartUp()) return StartUpLink(*target.type);
  // The target's own document makes the link. If `holder` made it, the document of `holder` would
  // list that of the target for good among those that it links to.
  Store* const store = target.IsStandIn() ? &holder : StoreOf(target);
  const KIVFeatureLink link = store ? LinkTo(*store, target) : KIVFeatureLink();
  return link.document ? store->host->Encode(link) : _SEQUENCE_octet();
}

_SEQUENCE_octet StartUpLink(const StartUp& type) {
  KIVIDocId_var catalog;
  if (FAILED(KIVDocEnvManager::GetEnvironment("File")->GetDocId(type.catalog, "feat", catalog))) {
    return {};
  }
  return KIVAppendName_B(KIVCreateLink(catalog), type.name.c_str());
}

Feature* TargetOf(Store& holder, const _SEQUENCE_octet& bytes) {
  KIVFeatureLink link;
  if (!holder.host->Decode(bytes, link)) return nullptr;
  if (NamesFeature(link)) {
    const Store* const store = StoreOf(holder.host->Follow(link.document, IN_SESSION));
    if (Feature* const found = store ? FindFeature(*store, link.object, IN_SESSION) : nullptr) {
      return found;
    }
    if (store == &holder && link.object.size() == 1) return &DeletedStandIn();
  }
  return &StandInFor(holder, link);
}

Feature* TargetOf(Store& holder, KIVBaseUnknown& object) {
  if (object.IsNull()) return nullptr;
  if (Feature* const feature = AsFeature(&object)) return feature->IsStartUp() ? nullptr : feature;
  const KIVILinkableObject_var linkable(&object);
  Feature* const target = linkable ? TargetOf(holder, linkable->GetName_B(0)) : nullptr;
  // Keeps the object at hand, so that ObjectBehind need not bind the link again.
  if (target && target->IsStandIn()) StandInOf(*target).object = &object;
  return target;
}

Feature* Transfer(Store& from, Feature* target, Store& to) {
  if (!target || !target->IsStandIn() || &from == &to) return target;
  const StandIn& standIn = StandInOf(*target);
  Feature* const same = IsDead(target) ? nullptr : TargetOf(to, LinkBytes(from, *target));
  if (!same) return &DeletedStandIn();
  if (same->IsStandIn() && standIn.object) StandInOf(*same).object = standIn.object;
  return same;
}

Feature* FindFeature(const Store& store, const KIVFeatureAddress& address, int flavor) {
  if (address.empty()) return nullptr;
  Held found = store.members.Find(address.front().number);
  // The number only leads to the place; the whole id has to agree, as another feature may have the
  // same number. What is found may be asleep or removed, so callers have to check its life.
  if (!found || found->id != address.front() || HasEnded(*found)) return nullptr;
  for (const KIVFeatureId origin : std::span(address).subspan(1)) {
    // Binds the references first, since the next step looks for the element through them. For
    // {Line.1, Pump.1, inlet} this follows Line.1 to Line, finds Pump.1' there, then follows that
    // to find inlet".
    if (found->IsAlive()) EndOfChain(*found, flavor);
    found = found->life == Life::Gone ? nullptr : ElementByOrigin(*found, origin);
    if (!found) return nullptr;
  }
  return found;
}

// May move the caller's pointer or reference to another feature, so read it again afterwards
// instead of using `target`.
void Reach(Store& holder, Feature& target, int flavor) {
  if (target.IsStandIn()) {
    Bind(holder, target, flavor);
  } else if (target.life == Life::Dormant) {
    Wake(target, flavor);
  }
}

KIVBaseUnknown_var ObjectBehind(Store& holder, Feature& standIn, bool asFeature, int flavor) {
  StandIn& state = StandInOf(standIn);
  KIVBaseUnknown_var& known = asFeature ? state.feature : state.object;
  // An object that has become null since, as when its document was closed, is fetched anew.
  if (known && !known->IsNull()) return known;
  const Held keep(&standIn);
  known = nullptr;
  if (!state.link.document || NamesFeature(state.link)) return nullptr;
  if (!holder.host->Follow(state.link.document, flavor)) return nullptr;
  KIVBaseUnknown_var found;
  (void)KIVBindInterface(holder.host->Encode(state.link),
                         asFeature ? "KIVISpecObject" : "KIVBaseUnknown", KIVFlavorParam(flavor),
                         found);
  // A failed attempt leaves null here, so the next call tries again.
  return known = found;
}

bool IsLost(const Feature& target) {
  if (!target.IsStandIn()) {
    const Feature* asleep = &target;
    while (asleep->father && !asleep->father->IsAlive()) asleep = asleep->father;
    // The loop has climbed to the topmost level that is not alive. If the live father above it has
    // a chain that breaks off, the feature may return with the missing document and is not lost.
    return !target.IsAlive() && !(asleep->father && ChainBreaksOff(*asleep->father));
  }
  const StandIn& standIn = StandInOf(target);
  // The holder of a stand-in that is Gone may be closed.
  if (target.life == Life::Gone || !standIn.holder || !standIn.holder->host) return true;
  KIVFeatureHost& host = *standIn.holder->host;
  const Store* const store = StoreOf(host.Follow(standIn.link.document, IN_SESSION));
  // While the document is not loaded nobody can tell, so the target does not count as lost.
  if (!store || !NamesFeature(standIn.link)) return false;
  KIVFeatureAddress way = standIn.link.object;
  const Feature* reached = FindFeature(*store, way, IN_SESSION);
  if (reached && reached->IsAlive()) return false;
  while (!reached && way.size() > 1) {
    // Shortens the address until something is found: without {Line.1, Pump.1, inlet} it tries
    // {Line.1, Pump.1}, then {Line.1}. That feature then decides: alive, by whether its chain
    // breaks off; otherwise, by whether it is lost itself.
    way.pop_back();
    reached = FindFeature(*store, way, IN_SESSION);
  }
  return !reached || (reached->IsAlive() ? !ChainBreaksOff(*reached) : IsLost(*reached));
}

bool IsDead(const Feature* target) {
  if (!target) return true;
  // Relies on the order of the values of Life: Absent and those after it count as dead.
  if (!target->IsStandIn()) return target->life >= Life::Absent;
  // A deleted target may be back, or no longer known to be gone, since a document was opened or
  // closed (Links.ToWhatAPartHasLostAreThereAgainWhenThatPartIsClosedUnsaved).
  return StandInOf(*target).isDeleted && IsLost(*target);
}

// The feature must have a reference. Bind may replace it, hence the repeated look at
// `feature.reference` instead of a local copy.
Feature* ReachReference(Feature& feature, int flavor) {
  const Held keep(&feature);
  // Binding a stand-in may lead to a Dormant copy, which Reach then wakes.
  if (feature.reference->IsStandIn()) Bind(*StoreOf(feature), *feature.reference, flavor);
  if (feature.reference && !feature.reference->IsStandIn()) {
    Reach(*StoreOf(feature), *feature.reference, flavor);
  }
  return feature.reference && feature.reference->IsAlive() ? feature.reference : nullptr;
}

void SetFlavor(Feature& feature, int flavor) {
  // Flavors above DONT_BIND all share one code.
  const int code = std::min(flavor, DONT_BIND + 1);
  if (feature.flavorCode == code) return;
  // `flavored` holds just the features whose code differs from DEFAULT_PRIORITY, so only a change
  // from or to that value touches it.
  if (feature.flavorCode == DEFAULT_PRIORITY) World::Get().flavored.Insert(feature);
  if (code == DEFAULT_PRIORITY) World::Get().flavored.Erase(feature);
  feature.flavorCode = code;
}

// Gives the feature itself when it has no reference that can be reached. Several callers want only
// the binding that happens on the way.
Feature& EndOfChain(Feature& feature, int flavor) {
  Feature* end = &feature;
  while (Feature* const reference = Reference(*end, flavor)) end = reference;
  return *end;
}

// Looks first among the holder's own elements, then asks its reference and translates the answer
// into the holder's copy. This may make the copy, so a search can change the store.
Feature* ElementByOrigin(Feature& holder, KIVFeatureId origin) {
  const Store* const store = StoreOf(holder);
  if (!store) return nullptr;
  Feature* const own = store->members.Find(origin.number);
  if (own && own->id == origin && own->father == &holder) return own;
  if (Feature* const element =
          holder.reference ? ElementByOrigin(*holder.reference, origin) : nullptr) {
    // The holder gets no copy of a shared element.
    if (element->role->isShared) return nullptr;
    if (Feature* const copy = CopyOf(holder, *element)) return copy;
    // A copy that is not shown, such as a removed one, is found too.
    if (Feature* const copy = ExistingCopy(holder, *element)) return copy;
  }
  // The reference did not lead to the element, perhaps because it is not loaded. The copy still
  // knows its origin, so the holder's table can answer alone.
  return holder.copies.Find(origin.number, [&](const Feature& copy) {
    return copy.Origin() == origin && !HasExchangedElement(copy);
  });
}

void BindLinks(Store& holder, KIVPointedDocument* entry) {
  for (const Held& standIn : StandInsOf(holder, entry)) {
    if (standIn->life != Life::Gone) Bind(holder, *standIn, IN_SESSION);
  }
}

void Unbind(Store& target, Store* holder) {
  const auto userOf = [&](const Feature& feature) {
    Store* const store = StoreOf(feature);
    return store != &target && (!holder || store == holder) ? store : nullptr;
  };
  HeldList unbound;
  for (const Held& feature : AllFeaturesOf(target)) {
    for (Pointer* pointer : PointersAt(*feature)) {
      Store* const user = userOf(*pointer->holder);
      if (user) Retarget(*pointer, &StandInFor(*user, *feature, Cause::Unloading));
    }
    // The store of the instance before, and its stand-in for `feature`. Saves a search: most
    // instances lie in the same document as the one before.
    std::pair<Store*, Feature*> last;
    for (Held& instance : InstancesOf(*feature)) {
      Store* const user = userOf(*instance);
      // Copies are left out, as they depend on the instance above them; DetachBelow takes care of
      // them.
      if (!user || instance->isCopy) continue;
      if (user != last.first) last = {user, &StandInFor(*user, *feature, Cause::Unloading)};
      SetReference(*instance, last.second);
      unbound.push_back(std::move(instance));
    }
  }
  // Detaches below all the instances before any is reattached, so that Reattach meets no instance
  // still tied to the old target.
  for (const Held& instance : unbound) DetachBelow(*instance);
  for (const Held& instance : unbound) Reattach(*instance);
}

void RedirectLinks(Store& holder, KIVPointedDocument* from, KIVPointedDocument* to) {
  if (from == to) return;
  ++holder.lastingCount;
  for (const auto& [target, entry] : decltype(holder.entries)(holder.entries)) {
    if (entry == from) Unbind(*target, &holder);
  }
  for (const Held& old : StandInsOf(holder, from)) {
    KIVFeatureLink link = StandInOf(*old).link;
    link.document = to;
    Feature& standIn = StandInFor(holder, link);
    for (const Pointer* pointer : PointersAt(*old)) NoteChanged(*pointer->holder);
    MovePointers(*old, standIn);
    for (const Held& instance : InstancesOf(*old)) {
      SetReference(*instance, &standIn);
      NoteChanged(*instance);
    }
    Retire(holder, *old);
    holder.host->MarkOutdatedByLoad();
  }
  BindLinks(holder, to);
}

void DropLinks(Store& store) {
  for (const Held& standIn : StandInsOf(store, nullptr)) {
    for (Pointer* pointer : PointersAt(*standIn)) pointer->Aim(nullptr);  // Left in the history.
    standIn->life = standIn->fate = Life::Gone;
  }
  store.standIns.clear();
  while (!store.users.empty()) ForgetEntry(*store.users.back(), store);
  while (!store.entries.empty()) ForgetEntry(store, *store.entries.begin()->first);
}

}  // namespace kiv_feature
