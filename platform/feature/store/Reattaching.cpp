#include "platform/feature/store/Reattaching.h"

#include <array>

#include "platform/feature/store/Elements.h"
#include "platform/feature/store/History.h"
#include "platform/feature/store/Kept.h"
#include "platform/feature/store/Links.h"
#include "platform/system/KIVPin.h"

namespace kiv_feature {
namespace {

/// The element for a copy that needs another one. Null when there is none, or when the father has
/// another copy of it.
Feature* FindElementFor(const Feature& copy) {
  Feature* const source = copy.father->reference;
  if (!source || !StoreOf(*source)) return nullptr;
  Feature* element = ElementByOrigin(*source, copy.Origin());
  if (!element) element = NamesakeInReference(*copy.father, *copy.role, copy);
  if (!element || element->role->isShared || IsOrDerivesFrom(*element, &copy)) return nullptr;
  // ElementByOrigin may have bound the reference of the copy's father, and so have attached the
  // copy already.
  const Feature* const shown = ExistingCopy(*copy.father, *element);
  return !shown || shown == &copy ? element : nullptr;
}

/// Whether `origin` stands for an element that was not loaded when the copy, or one that it is a
/// copy of, was made. Each load finds that element again.
bool IsUnknown(KIVFeatureId origin, const Feature& copy) {
  const Feature* each = &copy;
  while (each && each->isCopy && each->id != origin) each = each->reference;
  return each && each->isCopy;
}

void SetOrigin(Feature& copy, KIVFeatureId origin) {
  if (copy.Origin() == origin) return;
  const bool isFoundAgain = IsUnknown(copy.Origin(), copy) || IsUnknown(origin, copy);
  copy.father->copies.Erase(copy);
  copy.SetOrigin(origin);
  copy.father->copies.Insert(copy);
  NoteChanged(copy);
  KIVFeatureHost* const host = StoreOf(copy)->host;
  if (host && copy.isStored && !isFoundAgain) host->MarkOutdatedByLoad();
  SpreadOrigin(copy);
}

/// Sets `lostElement` when the copy loses its element (`element` is null), and `wasAttachedByLoad`
/// when it gets another one than that. When the user undoes and redoes a change of the father's
/// reference, the copy gets back the element that it has lost. Any other element comes from a load
/// or an exchange, of which the history knows nothing.
void NoteHowItIsAttached(Feature& copy, const Feature* element) {
  if (!element) {
    if (!copy.wasAttachedByLoad) copy.MakeRare().lostElement = copy.reference->serial;
  } else if (IsDetached(copy)) {
    const std::uint64_t lost = copy.rare ? std::exchange(copy.rare->lostElement, 0) : 0;
    copy.wasAttachedByLoad = lost != element->serial;
  }
}

/// Clears `isLeftOver`: the element of the copy is back, and so is all that was removed with the
/// element. While part of that is not loaded, AttachAgain does not find the elements of the copies
/// below, so their marks are cleared at once.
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

/// The instances of `reference` that may have stored copies below them, or copies from which others
/// are made. A view may show a million other instances, which need no visit.
HeldList InstancesToVisit(const Feature& reference) {
  HeldList found;
  ForEachInstance(reference, [&](Feature& instance) {
    if (instance.wasNumbered) found.emplace_back(&instance);
  });
  std::sort(found.begin(), found.end(), [](auto& a, auto& b) { return a->serial < b->serial; });
  return found;
}

/// Whether the copy must look for another element. A copy for which neither its own document nor an
/// assembly above has stored anything keeps its element, and so does one whose element is merely
/// removed: an undo may make that the right one again
/// (Histories.AnotherReferenceIsTakenBackExactlyAlsoWhenTheUserHasSeenItThereBefore).
bool NeedsElement(const Feature& copy) {
  if (IsDetached(copy)) return true;
  const Feature* const owner = copy.reference->father;
  if (!owner || owner == copy.father->reference) return false;
  return copy.isStored || !InstancesToVisit(copy).empty();
}

void AttachAgain(const Held& copy) {
  const bool isSearching = copy->life != Life::Gone && NeedsElement(*copy);
  Feature* const element = isSearching ? FindElementFor(*copy) : nullptr;
  // FindElementFor binds links, and that may call AttachAgain for the same copy.
  if (copy->life == Life::Gone) return;
  if (isSearching) {
    if (element || !IsDetached(*copy)) SetElement(*copy, element);
    if (!element && !ChainBreaksOff(*copy->father)) {
      if (copy->isLeftOver && !MayElementComeBack(*copy)) return Purge(*copy, Cause::Deletion);
      AwaitElement(*copy);
    }
  }
  for (const Held& below : CopiesBelow(*copy)) AttachAgain(below);
}

void RefreshBelow(const Feature& father) {
  for (const Held& copy : CopiesBelow(father)) {
    Refresh(*copy);
    RefreshBelow(*copy);
  }
}

/// The features whose copies are being reattached, innermost first. In a damaged file, a feature
/// may be made from a copy below itself: without this list its copies would be reattached without
/// end.
struct UnderWay {
  const Feature& feature;
  const UnderWay* outer;
};

void ReattachUnlessUnderWay(Feature& feature, const UnderWay* outer);

/// Reattaches the instances that are made from a copy below `father`. Copies of these copies need
/// no visit: they lie below instances of `father`, which are visited themselves.
void ReattachInstancesBelow(const Feature& father, const UnderWay& underWay) {
  for (const Held& copy : CopiesBelow(father)) {
    for (const Held& instance : InstancesToVisit(*copy)) {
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
    for (const Held& copy : CopiesBelow(feature)) AttachAgain(copy);
    RefreshBelow(feature);
    ReattachInstancesBelow(feature, {feature, outer});
  }
  for (const Held& instance : InstancesToVisit(feature)) ReattachUnlessUnderWay(*instance, outer);
}

/// Call this when the element of a copy was removed. An undo may have put another feature in its
/// place: the copy then shows the one that has the identity of its former element now. In a `kept`
/// attribute (Kept.h), one of the same name will do.
void FollowElement(Feature& copy) {
  if (copy.isRemoved || !copy.father->IsAlive()) return;
  Feature* const source = copy.father->reference;
  Feature* element = source ? ElementByOrigin(*source, copy.Origin()) : nullptr;
  // The element may be back, maybe through ElementByOrigin. Then the copies below still have to
  // find theirs.
  if (copy.reference->IsAlive()) return AttachCopy(copy, *copy.reference);
  if (!element || !element->IsAlive()) {
    // An undo may bring back the feature that has the element's former identity.
    if (HasExchangedElement(copy)) return AwaitElement(copy);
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

/// Whether below the same father there is an older stored copy with the same origin, which has lost
/// its element. So it is when `copy` shows an element that had replaced another one, and that was
/// never saved: the next open brings the former element back, and the older copy is used again
/// (Links.AClosedExchangeThatWasNotSavedLeavesWhatWasSaidOfTheFormerElementAlone).
bool HasFormer(const Feature& copy) {
  return copy.father && copy.father->copies.Find(copy.Origin().number, [&](const Feature& other) {
    return other.serial < copy.serial && other.Origin() == copy.Origin() && other.id.number &&
           !other.isRemoved && IsDetached(other);
  });
}

/// The history's entry for TakeLoadedCopiesAlong, which clears `wasAttachedByLoad` of a copy. The
/// undo sets it again. So when the user then undoes still earlier steps, ReleaseLoadedCopies can
/// take the element from the copy.
class AttachmentChange final : public Entry {
 public:
  explicit AttachmentChange(Feature& copy) : m_copy(&copy) {}

  void Replay(bool) override {
    const bool wasByLoad = m_copy->wasAttachedByLoad;
    m_copy->wasAttachedByLoad = std::exchange(m_isByLoad, wasByLoad);
  }

 private:
  const KIVPin<Feature> m_copy;
  bool m_isByLoad = false;
};

}  // namespace

bool HasExchangedElement(const Feature& copy) {
  const Feature* element = &copy;
  while (element->isCopy && element->reference) element = element->reference;
  return element->Origin() != copy.Origin();
}

bool MayElementComeBack(const Feature& copy) {
  const KIVFeatureId origin = copy.Origin();
  if (World::Get().idsInClipboard.contains(origin)) return true;
  const auto mayHaveIt = [&](const Store& store) {
    const Feature* const known = store.members.Find(origin.number);
    return (known && known->id == origin) || store.stepCount > 0 ||
           (!store.isRecording && &store != StoreOf(copy));
  };
  // Looks in the chain of references for a reason why the element may come back. One is a feature
  // with unsaved changes: it may have taken over the element's identity, and a close without a save
  // would give that back.
  const Feature* level = copy.father->reference;
  while (level && StoreOf(*level) && !level->isChanged && !mayHaveIt(*StoreOf(*level))) {
    level = level->reference;
  }
  return level && StoreOf(*level);
}

void AwaitExchangedElements(const Feature& father) {
  father.copies.ForEach([&](Feature& copy) {
    if (copy.life < Life::Absent || copy.isRemoved || !copy.id.number) return;
    if (!HasExchangedElement(copy)) return;
    const auto isSuccessor = [&](const Feature& other) {
      return other.serial > copy.serial && other.Origin() == copy.Origin();
    };
    if (!father.copies.Find(copy.Origin().number, isSuccessor)) AwaitElement(copy);
  });
}

void AttachCopy(Feature& copy, Feature& element) {
  if (IsOrDerivesFrom(element, &copy)) return;
  SetElement(copy, &element);
  Refresh(copy);
  Reattach(copy);
}

void Detach(Feature& copy) {
  if (!copy.id.number) return Purge(copy, Cause::Unloading);
  if (copy.life == Life::Gone) return;
  const Feature* const lost = copy.reference;
  SetReference(copy, nullptr);
  // When `copy` got this element, some copies below it kept a removed one from before: see
  // NeedsElement. They still do, since an undo may bring that back
  // (Histories.AnElementIsBackInItsPlaceWhenTheExchangeOfItsFatherIsUndoneFirst).
  for (const Held& below : CopiesBelow(copy)) {
    if (below->reference && below->reference->father == lost) Detach(*below);
  }
}

void DetachBelow(const Feature& father) {
  for (const Held& copy : CopiesBelow(father)) {
    if (!copy->id.number || HasFormer(*copy)) {
      Purge(*copy, Cause::Unloading);
    } else if (copy->life != Life::Gone) {
      SetReference(*copy, nullptr);
      DetachBelow(*copy);
    }
  }
}

void Reattach(Feature& feature) { ReattachUnlessUnderWay(feature, nullptr); }

void ReattachCopy(Feature& copy) {
  AttachAgain(&copy);
  if (copy.life == Life::Gone) return;
  Reattach(copy);
  for (const Held& instance : InstancesOf(*copy.father)) Reattach(*instance);
}

void ReattachLostCopies() {
  // The lowest assembly first: otherwise the assemblies above it would find new copies there,
  // instead of the lost ones.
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
    // Reattach visits all copies in the assembly, maybe a million. So it only runs when there is an
    // element to find.
    if (isFound || (isComplete && copy->isLeftOver && !MayElementComeBack(*copy))) {
      Reattach(*top);
    } else {
      if (isComplete) AwaitElement(*copy);
      Refresh(*copy);  // it may be hidden still, with a removed element that it had meanwhile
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
      // Attaches the copy, if it finds an element.
      (void)ElementByOrigin(*copy->father, copy->Origin());
      if (IsDetached(*copy)) AwaitElement(*copy);
    }
  }
}

void TakeLoadedCopiesAlong(const Feature& element) {
  Store& store = *StoreOf(element);
  HeldList instances = InstancesOf(element);
  for (std::size_t i = 0; i < instances.size(); ++i) {
    const Held copy = instances[i];
    if (!copy->isCopy) continue;
    for (Held& instance : InstancesOf(*copy)) instances.push_back(std::move(instance));
    if (!copy->wasAttachedByLoad) continue;
    std::unique_ptr<Entry> entry = std::make_unique<AttachmentChange>(*copy);
    entry->Replay(false);
    if (IsRecording(store)) Record(store, std::move(entry));
  }
}

void ReleaseLoadedCopies(Feature& element) {
  ForEachCopyOf(element, [](Feature& copy) {
    ReleaseLoadedCopies(copy);
    if (!copy.wasAttachedByLoad) return;
    Detach(copy);
    if (copy.life != Life::Gone) AwaitElement(copy);
  });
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
    AwaitElement(*copy);
    Refresh(*copy);
  }
}

void SpreadOrigin(Feature& element) {
  const auto noteLink = [&](Feature& user) {
    Store* const store = StoreOf(user);
    if (!user.isStored || store == StoreOf(element) || !store->host) return;
    NoteChanged(user);
    store->host->MarkOutdatedByLoad();
  };
  // Links that other documents store to copies below the element name its identity as well, so
  // the holders of these links must be saved again.
  HeldList renamed = {&element};
  for (std::size_t i = 0; i < renamed.size(); ++i) {
    for (Pointer* pointer : PointersAt(*renamed[i])) {
      // So the pointer stays with the feature, whatever identity that gets.
      pointer->wasBound = false;
      if (pointer->isInUse) noteLink(*pointer->holder);
    }
    for (const Held& instance : InstancesOf(*renamed[i])) {
      if (!instance->isCopy) noteLink(*instance);
    }
    for (Held& copy : CopiesBelow(*renamed[i])) renamed.push_back(std::move(copy));
  }
  ForEachCopyOf(element, [&](Feature& copy) { SetOrigin(copy, element.Origin()); });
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
  ForEachCopyOf(element, [which](Feature& copy) { ReleaseForeignPointers(copy, which); });
}

void FollowLooseLinks() {
  for (const auto& [serial, link] : std::exchange(World::Get().looseLinks, {})) {
    const auto& [holder, standIn] = link;
    if (standIn->life != Life::Gone) Reach(*holder, *standIn, IN_SESSION);
    if (standIn->life == Life::Gone || !IsLost(*standIn)) continue;
    StandInOf(*standIn).isDeleted = true;
    World::Get().looseLinks.insert({serial, link});
  }
}

}  // namespace kiv_feature
