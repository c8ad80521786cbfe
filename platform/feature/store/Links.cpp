#include "platform/feature/store/Links.h"

#include <array>

#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Kept.h"
#include "platform/feature/store/Plugging.h"
#include "platform/system/KIVSessionState.h"

namespace kiv_feature {
namespace {

Held NewStandIn(const KIVFeatureLink& link) {
  Held standIn = KIVNew<Feature>(nullptr, nullptr);
  standIn->life = standIn->fate = Life::Dormant;
  standIn->MakeRare().standIn = std::make_unique<StandIn>();
  StandInOf(*standIn).link = link;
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

bool NamesFeature(const KIVFeatureLink& link) {
  return !link.object.empty() && link.elements.empty();
}

bool HasInstances(const Feature& feature) {
  const Instances* const instances = feature.instances.get();
  return instances && !(instances->alive.IsEmpty() && instances->others.IsEmpty());
}

/// Makes a stand-in that nobody uses any more go.
void Retire(Store& holder, Feature& standIn) {
  if (standIn.life == Life::Gone || HasInstances(standIn) || standIn.rare->firstPointer) return;
  const KIVFeatureLink& link = StandInOf(standIn).link;
  standIn.life = standIn.fate = Life::Gone;
  holder.standIns[link.document].erase(NameWithinDocument(link));
}

/// An instance that the target was itself made from stays behind: no chain may close to a ring.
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
  const KIVFeatureAddress stored = {standIn.link.object.front()};
  if (standIn.isDeleted || standIn.isReported) return;
  if (target && FindFeature(*target, stored, IN_SESSION)) return;
  standIn.isReported = true;
  holder.host->ReportLostObject(standIn.link.document);
}

/// The way to a copy leads over references, which across documents may lead back to this link.
Feature* FindTarget(const Store* store, StandIn& standIn, int flavor) {
  if (!store || standIn.isBeingFound) return nullptr;
  const KIVScopedValue finding(standIn.isBeingFound, true);
  return FindFeature(*store, standIn.link.object, flavor);
}

/// A feature that has become a copy, or ceased to be one, is still found by its number.
bool IsNamedBy(const Feature& target, const KIVFeatureAddress& address) {
  return target.isCopy ? AddressOf(target) == address : address.size() == 1;
}

/// The next save writes their links anew.
void NoteUsersOf(const Feature& standIn, Store& holder) {
  for (const Pointer* pointer : PointersAt(standIn)) {
    if (!pointer->isInUse || !pointer->holder->isStored) continue;
    NoteChanged(*pointer->holder);
    holder.host->MarkChanged();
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
  Retire(holder, standIn);
}

/// A copy sleeps because the chain of references of one of its fathers breaks off.
void Wake(Feature& dormant, int flavor) {
  const Held keep(&dormant);
  bool& isBeingWoken = dormant.MakeRare().isBeingWoken;
  if (isBeingWoken || !dormant.father) return;
  const KIVScopedValue waking(isBeingWoken, true);
  if (dormant.father->life == Life::Dormant) Wake(*dormant.father, flavor);
  if (dormant.father && dormant.father->IsAlive()) EndOfChain(*dormant.father, flavor);
}

/// The element for a copy that needs another one; null when there is none that is free. A copy that
/// says nothing leaves a namesake alone: the redo that gives it its element back may need it there.
Feature* FindElementFor(const Feature& copy) {
  Feature* const source = copy.father->reference;
  if (!source || !StoreOf(*source)) return nullptr;
  Feature* element = ElementByOrigin(*source, copy.Origin());
  const bool awaitsOwn = copy.rare && copy.rare->lostElement && !copy.isStored;
  if (!element && !awaitsOwn) element = NamesakeInReference(*copy.father, *copy.role, copy);
  if (!element || element->role->isShared || IsOrDerivesFrom(*element, &copy)) return nullptr;
  // The search may have bound its father's reference, and so have attached it already.
  const Feature* const shown = ExistingCopy(*copy.father, *element);
  return !shown || shown == &copy ? element : nullptr;
}

void SetOrigin(Feature& copy, KIVFeatureId origin) {
  if (copy.Origin() == origin) return;
  copy.father->copies.Erase(copy);
  copy.SetOrigin(origin);
  copy.father->copies.Insert(copy);
  NoteChanged(copy);
  if (KIVFeatureHost* const host = StoreOf(copy)->host; host && copy.isStored) host->MarkChanged();
  SpreadOrigin(copy);
}

/// When the father's reference goes and comes back, as in an undo and its redo, the copy may get
/// the very element back that it lost. That is no load: the steps that follow take both along.
/// Another element with that identity has come without the copy, as one that a load finds.
void NoteHowItIsAttached(Feature& copy, const Feature* element) {
  if (!element) {
    if (!copy.wasAttachedByLoad) copy.MakeRare().lostElement = copy.reference->serial;
  } else if (IsDetached(copy)) {
    const std::uint64_t lost = copy.rare ? std::exchange(copy.rare->lostElement, 0) : 0;
    copy.wasAttachedByLoad = lost != element->serial;
  }
}

/// Its element is back, and with that all that was removed with it, also what is not loaded. What
/// is loaded will be looked for: it may have been removed by itself.
void DropLeftOverMark(Feature& copy) {
  if (!copy.isLeftOver) return;
  copy.isLeftOver = false;
  NoteChanged(copy);
  if (!ChainBreaksOff(copy)) return;
  for (const Held& below : CopiesBelow(copy)) DropLeftOverMark(*below);
}

void SetElement(Feature& copy, Feature* element) {
  NoteHowItIsAttached(copy, element);
  SetReference(copy, element);
  if (!element) return;
  DropLeftOverMark(copy);
  copy.role = element->role;
  TakeTypeOfReference(copy);
  SetOrigin(copy, element->Origin());
}

/// A copy without data that nobody else shows, or one whose element is merely removed, keeps the
/// element it has: undo may make that the right one again.
bool NeedsElement(const Feature& copy) {
  if (IsDetached(copy)) return true;
  const Feature* const owner = copy.reference->father;
  return (copy.id.number || HasInstances(copy)) && owner && owner != copy.father->reference;
}

void AttachBelow(const Feature& father);

void AttachAgain(const Held& copy) {
  const bool isSearching = copy->life != Life::Gone && NeedsElement(*copy);
  Feature* const element = isSearching ? FindElementFor(*copy) : nullptr;
  if (copy->life == Life::Gone) return;  // A search binds links, which leads here again.
  if (isSearching) {
    if (element || !IsDetached(*copy)) SetElement(*copy, element);
    if (!element && !ChainBreaksOff(*copy->father)) {
      if (copy->isLeftOver && !MayElementComeBack(*copy)) return Purge(*copy, Cause::Deletion);
      World::Get().lostCopies[copy->serial] = copy;
    }
  }
  AttachBelow(*copy);
}

void AttachBelow(const Feature& father) {
  for (const Held& copy : CopiesBelow(father)) AttachAgain(copy);
}

void RefreshBelow(const Feature& father) {
  for (const Held& copy : CopiesBelow(father)) {
    Refresh(*copy);
    RefreshBelow(*copy);
  }
}

/// The features whose copies are being reattached, innermost first. One that is made from a copy
/// below itself, as a file may say, would be reached again and again.
struct UnderWay {
  const Feature& feature;
  const UnderWay* outer;
};

void ReattachUnlessUnderWay(Feature& feature, const UnderWay* outer);

/// The copies of the copies are reached through the instances of their father.
void ReattachInstancesBelow(const Feature& father, const UnderWay& underWay) {
  for (const Held& copy : CopiesBelow(father)) {
    for (const Held& instance : InstancesOf(*copy)) {
      if (!instance->isCopy) ReattachUnlessUnderWay(*instance, &underWay);
    }
    ReattachInstancesBelow(*copy, underWay);
  }
}

void ReattachUnlessUnderWay(Feature& feature, const UnderWay* outer) {
  if (!feature.copies.IsEmpty()) {
    for (const UnderWay* each = outer; each; each = each->outer) {
      if (&each->feature == &feature) return;
    }
    AttachBelow(feature);
    RefreshBelow(feature);
    ReattachInstancesBelow(feature, {feature, outer});
  }
  for (const Held& instance : InstancesOf(feature)) ReattachUnlessUnderWay(*instance, outer);
}

/// Its element had taken the identity of another one, which its file still has, as that was never
/// saved. The copy of that one waits for it here.
bool HasFormer(const Feature& copy) {
  return copy.father && copy.father->copies.Find(copy.Origin().number, [&](const Feature& other) {
    return other.serial < copy.serial && other.Origin() == copy.Origin() && other.id.number &&
           !other.isRemoved && IsDetached(other);
  });
}

void DetachBelow(const Feature& father) {
  for (const Held& copy : CopiesBelow(father)) {
    HasFormer(*copy) ? Purge(*copy, Cause::Unloading) : Detach(*copy);
  }
}

void ForgetEntry(Store& holder, Store& target) {
  for (const auto& [name, standIn] : holder.standIns[holder.entries.at(&target)]) {
    StandInOf(*standIn).isDeleted = false;  // The file may still have it.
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
  if (!standIn) standIn = NewStandIn(link);
  return *standIn;
}

Feature& StandInFor(Store& holder, Feature& target, Cause cause) {
  if (StoreOf(target) == &holder) return DeletedStandIn();
  Feature& standIn = StandInFor(holder, LinkTo(holder, target));
  if (cause == Cause::Deletion) {
    StandInOf(standIn).isDeleted = true;
    World::Get().looseLinks.try_emplace(standIn.serial, &holder, &standIn);
  }
  return standIn;
}

Feature& DeletedStandIn() {
  static const Held& standIn = *new Held(NewStandIn({}));
  StandInOf(*standIn).isDeleted = true;
  return *standIn;
}

const Feature* StandInForWhole(const Store& holder, KIVPointedDocument* entry) {
  const auto standIns = holder.standIns.find(entry);
  if (standIns == holder.standIns.end()) return nullptr;
  const auto whole = standIns->second.find(NameWithinDocument({}));
  return whole == standIns->second.end() ? nullptr : whole->second.Get();
}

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
  // As its own document calls it. An entry for that in the holder's would outlast the question.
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
  if (target && target->IsStandIn()) StandInOf(*target).object = &object;
  return target;
}

Feature* Transfer(Store& from, Feature* target, Store& to) {
  if (!target || !target->IsStandIn() || &from == &to) return target;
  const StandIn& standIn = StandInOf(*target);
  Feature* const same = standIn.isDeleted ? nullptr : TargetOf(to, LinkBytes(from, *target));
  if (!same) return &DeletedStandIn();
  if (same->IsStandIn() && standIn.object) StandInOf(*same).object = standIn.object;
  return same;
}

Feature* FindFeature(const Store& store, const KIVFeatureAddress& address, int flavor) {
  if (address.empty()) return nullptr;
  Held found = store.members.Find(address.front().number);
  if (!found || found->id != address.front() || HasEnded(*found)) return nullptr;
  for (const KIVFeatureId origin : std::span(address).subspan(1)) {
    if (found->IsAlive()) EndOfChain(*found, flavor);
    found = found->life == Life::Gone ? nullptr : ElementByOrigin(*found, origin);
    if (!found) return nullptr;
  }
  return found;
}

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
  if (known && !known->IsNull()) return known;
  const Held keep(&standIn);
  known = nullptr;
  if (!state.link.document || NamesFeature(state.link)) return nullptr;
  if (!holder.host->Follow(state.link.document, flavor)) return nullptr;
  KIVBaseUnknown_var found;
  (void)KIVBindInterface(holder.host->Encode(state.link),
                         asFeature ? "KIVISpecObject" : "KIVBaseUnknown", KIVFlavorParam(flavor),
                         found);
  return known = found;
}

bool IsLost(Store& holder, const Feature& target) {
  if (!target.IsStandIn()) {
    const Feature* asleep = &target;
    while (asleep->father && !asleep->father->IsAlive()) asleep = asleep->father;
    return !target.IsAlive() && !(asleep->father && ChainBreaksOff(*asleep->father));
  }
  const StandIn& standIn = StandInOf(target);
  if (standIn.isDeleted) return true;
  const Store* const store = StoreOf(holder.host->Follow(standIn.link.document, IN_SESSION));
  if (!store || !NamesFeature(standIn.link)) return false;
  const Feature* reached = nullptr;
  for (KIVFeatureAddress way = standIn.link.object; !way.empty() && !reached; way.pop_back()) {
    reached = FindFeature(*store, way, IN_SESSION);
  }
  return !reached || (reached->IsAlive() ? !ChainBreaksOff(*reached) : IsLost(holder, *reached));
}

Feature* ReachReference(Feature& feature, int flavor) {
  const Held keep(&feature);
  // Binding a stand-in may lead to a copy that sleeps.
  if (feature.reference->IsStandIn()) Bind(*StoreOf(feature), *feature.reference, flavor);
  if (feature.reference && !feature.reference->IsStandIn()) {
    Reach(*StoreOf(feature), *feature.reference, flavor);
  }
  return feature.reference && feature.reference->IsAlive() ? feature.reference : nullptr;
}

void SetFlavor(Feature& feature, int flavor) {
  const int code = std::min(flavor, DONT_BIND + 1);
  if (feature.flavorCode == code) return;
  if (feature.flavorCode == DEFAULT_PRIORITY) World::Get().flavored.Insert(feature);
  if (code == DEFAULT_PRIORITY) World::Get().flavored.Erase(feature);
  feature.flavorCode = code;
}

Feature& EndOfChain(Feature& feature, int flavor) {
  Feature* end = &feature;
  while (Feature* const reference = Reference(*end, flavor)) end = reference;
  return *end;
}

bool HasExchangedElement(const Feature& copy) {
  const Feature* element = &copy;
  while (element->isCopy && element->reference) element = element->reference;
  return element->Origin() != copy.Origin();
}

Feature* ElementByOrigin(Feature& holder, KIVFeatureId origin) {
  const Store* const store = StoreOf(holder);
  if (!store) return nullptr;
  Feature* const own = store->members.Find(origin.number);
  if (own && own->id == origin && own->father == &holder) return own;
  if (Feature* const element =
          holder.reference ? ElementByOrigin(*holder.reference, origin) : nullptr) {
    if (element->role->isShared) return nullptr;
    if (Feature* const copy = CopyOf(holder, *element)) return copy;
    if (Feature* const copy = ExistingCopy(holder, *element)) return copy;
  }
  return holder.copies.Find(origin.number, [&](const Feature& copy) {
    return copy.Origin() == origin && !HasExchangedElement(copy);
  });
}

void AttachCopy(Feature& copy, Feature& element) {
  if (IsOrDerivesFrom(element, &copy)) return;
  SetElement(copy, &element);
  Refresh(copy);
  Reattach(copy);
}

void Detach(Feature& copy) {
  if (!copy.id.number) {
    Purge(copy, Cause::Unloading);
  } else if (copy.life != Life::Gone) {
    SetReference(copy, nullptr);
    DetachBelow(copy);
  }
}

void LeaveToFormer(const Feature& element) {
  const Feature* const former = element.reference;
  if (!former || !StoreOf(*former)) return;
  HeldList copies = InstancesOf(element);
  for (std::size_t i = 0; i < copies.size(); ++i) {
    const Held copy = copies[i];
    if (!copy->isCopy) continue;
    if (StoreOf(*copy) == StoreOf(element)) {
      for (Held& instance : InstancesOf(*copy)) copies.push_back(std::move(instance));
      continue;
    }
    SetOrigin(*copy, former->Origin());
    Detach(*copy);
    if (copy->life == Life::Gone) continue;
    copy->isLeftOver = true;
    World::Get().lostCopies[copy->serial] = copy;
    Refresh(*copy);
  }
}

void Reattach(Feature& feature) { ReattachUnlessUnderWay(feature, nullptr); }

void ReattachCopy(Feature& copy) {
  AttachAgain(&copy);
  if (copy.life == Life::Gone) return;
  Reattach(copy);
  for (const Held& instance : InstancesOf(*copy.father)) Reattach(*instance);
}

namespace {

/// An undo may have exchanged the element for an earlier one of its identity or, where that counts,
/// of its name.
void FollowElement(Feature& copy) {
  if (copy.isRemoved || !copy.father->IsAlive()) return;
  Feature* const source = copy.father->reference;
  Feature* element = source ? ElementByOrigin(*source, copy.Origin()) : nullptr;
  // If the element is back, maybe through this search, the copies below have still to find theirs.
  if (copy.reference->IsAlive()) return AttachCopy(copy, *copy.reference);
  if (!element || !element->IsAlive()) {
    if (HasExchangedElement(copy)) {  // An undo may bring back whoever has its identity.
      World::Get().lostCopies[copy.serial] = &copy;
      return;
    }
    element = NamesakeInReference(*copy.father, *copy.role, copy);
  }
  if (!element) return;
  const Held shown(ExistingCopy(*copy.father, *element));
  if (shown && shown->id.number) return;
  const HeldList instances = shown ? InstancesOf(*shown) : HeldList();
  if (shown) Purge(*shown, Cause::Unloading);
  copy.wasAttachedByLoad = true;
  AttachCopy(copy, *element);
  for (const Held& instance : instances) {
    if (instance->isCopy && instance->life != Life::Gone) AttachCopy(*instance, copy);
  }
}

}  // namespace

void ReattachLostCopies() {
  if (World::Get().lostCopies.empty()) return;
  // The lowest assembly first: those above would find new copies there, and not the lost ones.
  std::map<std::array<std::uint64_t, 3>, std::pair<Held, Held>> detached;
  HeldList lost;
  for (const auto& [serial, copy] : std::exchange(World::Get().lostCopies, {})) {
    lost.emplace_back(copy);
  }
  for (const Held& copy : lost) {
    if (!copy->isCopy || copy->life == Life::Gone) continue;
    if (IsDetached(*copy)) {
      Feature* father = copy->father;
      std::uint64_t height = 0;
      for (; father->reference && father->reference->isCopy; ++height) father = father->reference;
      Feature& top = TopOfCopies(*father);
      detached[{top.serial, height, copy->serial}] = {&top, copy};
    } else {
      FollowElement(*copy);
    }
  }
  for (const auto& [order, each] : detached) {
    const auto& [top, copy] = each;
    if (!copy->isCopy || copy->life == Life::Gone || !IsDetached(*copy)) continue;
    const bool isFound = FindElementFor(*copy) != nullptr;
    if (copy->life == Life::Gone) continue;
    const bool isComplete = !ChainBreaksOff(*copy->father);
    // Many wait in vain, and the assembly may show a million others.
    if (isFound || (isComplete && copy->isLeftOver && !MayElementComeBack(*copy))) {
      Reattach(*top);
    } else {
      if (isComplete) World::Get().lostCopies[copy->serial] = copy;
      Refresh(*copy);  // it went with the element that it had meanwhile, and is to be saved again
    }
  }
}

void ReattachCopiesThatAwait(const std::set<KIVFeatureId>& origins) {
  HeldList waiting;
  std::erase_if(World::Get().lostCopies, [&](const auto& lost) {
    const bool isMeant = origins.contains(lost.second->Origin());
    if (isMeant) waiting.emplace_back(lost.second);
    return isMeant;
  });
  for (const Held& copy : waiting) {
    if (!copy->isCopy || copy->life == Life::Gone) continue;
    if (!IsDetached(*copy)) {
      FollowElement(*copy);
    } else {
      (void)ElementByOrigin(*copy->father, copy->Origin());  // attaches it on the way
      if (IsDetached(*copy)) World::Get().lostCopies[copy->serial] = copy;
    }
  }
}

void ReleaseLoadedCopies(Feature& element) {
  for (const Held& copy : InstancesOf(element)) {
    if (!copy->isCopy) continue;
    ReleaseLoadedCopies(*copy);
    if (!copy->wasAttachedByLoad) continue;
    Detach(*copy);
    if (copy->life != Life::Gone) World::Get().lostCopies[copy->serial] = copy;
  }
}

void ReleaseForeignPointers(Feature& element, Release which) {
  HeldList found = {&element};
  for (std::size_t i = 0; i < found.size(); ++i) {
    const Held feature = found[i];
    for (Pointer* pointer : PointersAt(*feature)) {
      Store* const user = StoreOf(*pointer->holder);
      if (!user || user == StoreOf(*feature)) continue;
      if (which == Release::Bound && !pointer->wasBound) continue;
      Feature& standIn = StandInFor(*user, *feature, Cause::Unloading);
      Retarget(*pointer, &standIn);
      World::Get().looseLinks.try_emplace(standIn.serial, user, &standIn);
    }
    for (Held& copy : CopiesBelow(*feature)) found.push_back(std::move(copy));
  }
  for (const Held& instance : InstancesOf(element)) {
    if (instance->isCopy) ReleaseForeignPointers(*instance, which);
  }
}

void SpreadOrigin(Feature& element) {
  const auto noteLink = [&](Feature& user) {
    Store* const store = StoreOf(user);
    if (!user.isStored || store == StoreOf(element) || !store->host) return;
    NoteChanged(user);
    store->host->MarkChanged();
  };
  // The origin is part of the address of all the copies below it, too.
  HeldList renamed = {&element};
  for (std::size_t i = 0; i < renamed.size(); ++i) {
    for (Pointer* pointer : PointersAt(*renamed[i])) {
      pointer->wasBound = false;  // It stays with the feature, whatever that is called.
      if (pointer->isInUse) noteLink(*pointer->holder);
    }
    for (const Held& instance : InstancesOf(*renamed[i])) {
      if (!instance->isCopy) noteLink(*instance);
    }
    for (Held& copy : CopiesBelow(*renamed[i])) renamed.push_back(std::move(copy));
  }
  for (const Held& instance : InstancesOf(element)) {
    if (instance->isCopy) SetOrigin(*instance, element.Origin());
  }
}

void BindLinks(Store& holder, KIVPointedDocument* entry) {
  for (const Held& standIn : StandInsOf(holder, entry)) {
    if (standIn->life != Life::Gone) Bind(holder, *standIn, IN_SESSION);
  }
}

void FollowLooseLinks() {
  for (const auto& [serial, link] : std::exchange(World::Get().looseLinks, {})) {
    const auto& [holder, standIn] = link;
    if (standIn->life != Life::Gone) Bind(*holder, *standIn, IN_SESSION);
    const bool isStillLost = standIn->life != Life::Gone && StandInOf(*standIn).isDeleted;
    if (isStillLost) World::Get().looseLinks.insert({serial, link});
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
    std::pair<Store*, Feature*> last;  // Most instances share their document with the one before.
    for (Held& instance : InstancesOf(*feature)) {
      Store* const user = userOf(*instance);
      if (!user || instance->isCopy) continue;
      if (user != last.first) last = {user, &StandInFor(*user, *feature, Cause::Unloading)};
      SetReference(*instance, last.second);
      unbound.push_back(std::move(instance));
    }
  }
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
    holder.host->MarkChanged();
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
