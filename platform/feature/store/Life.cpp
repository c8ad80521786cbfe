#include "platform/feature/store/Life.h"

#include "platform/document/KIVDocumentLock.h"
#include "platform/feature/store/Changes.h"
#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Links.h"
#include "platform/feature/store/Reattaching.h"
#include "platform/feature/store/Update.h"
#include "platform/system/KIVLog.h"
#include "platform/system/LifeCycleObject.h"

namespace kiv_feature {
namespace {

void Tell(Feature& feature, KIVComponentState from, KIVComponentState to) {
  if (!feature.HasDataExtension()) return;
  KIVAttempt("A change of state", [&] { (void)feature.ChangeComponentState(from, to, nullptr); });
}

/// The records of the feature's copies tell whether the feature was removed. So the next save
/// writes them anew.
void NoteCopiesChanged(const Feature& feature) { ForEachCopyOf(feature, NoteChanged); }

void SetLife(Feature& feature, Life life) {
  if ((feature.life >= Life::Absent) != (life >= Life::Absent)) NoteCopiesChanged(feature);
  const bool changesList = feature.reference && feature.IsAlive() != (life == Life::Alive);
  if (changesList) ListAmongInstances(feature).Erase(feature);
  feature.life = feature.fate = life;
  Blanks::NoteChange(feature);
  if (changesList) ListAmongInstances(feature).Insert(feature);
  Restate(feature);
}

/// The features that depend on this one: what lies below it, then its copies in other places.
HeldList DependentsOf(const Feature& feature) {
  HeldList dependents = ChildrenOf(feature);
  ForEachCopyOf(feature, [&](Feature& copy) { dependents.emplace_back(&copy); });
  return dependents;
}

/// Gives a feature the state that LifeAllowed tells, then does the same for all that depends on it.
/// Extensions of a feature that goes are told while its neighbours still answer; those of features
/// that come back are told when all of them are back, by the destructor.
class Wave {
 public:
  Wave() = default;
  Wave(const Wave&) = delete;
  ~Wave() {
    for (const Held& feature : m_back) {
      if (feature->IsAlive()) Tell(*feature, KIVComponentRemoved, KIVComponentLive);
    }
  }

  void Reach(Feature& feature) {
    if (feature.life == Life::Gone || feature.IsLeaving()) return;
    const Life next = feature.isRemoved ? Life::Removed : LifeAllowed(feature);
    if (next == feature.life) return Restate(feature);
    if (feature.IsAlive()) return TakeAway(feature, next);
    const bool wasRemoved = feature.life >= Life::Absent;
    SetLife(feature, next);
    if (wasRemoved && next < Life::Absent && feature.isCopy && IsDetached(feature)) {
      AwaitElement(feature);  // The element of the copy may have come back before.
    }
    if (feature.IsAlive() && feature.HasDataExtension()) m_back.emplace_back(&feature);
    ReachDependents(feature);
    if (wasRemoved && feature.IsAlive()) AwaitExchangedElements(feature);
  }

  void ReachDependents(const Feature& feature) {
    for (const Held& dependent : DependentsOf(feature)) Reach(*dependent);
    if (!feature.instances) return;
    for (const Held& instance : InstancesOf(feature)) {
      if (!instance->isCopy) ReachOrphans(*instance);
    }
  }

  /// Calls Reach for each copy that has lost its element and lies below the instance, or below an
  /// instance of that. Whether they are seen, and whether an undo may bring the element back,
  /// depends on where the chain of references of their father ends.
  void ReachOrphans(const Feature& instance) {
    for (const Held& copy : CopiesBelow(instance)) {
      if (copy->reference || copy->life == Life::Gone) continue;
      AwaitElement(*copy);
      Reach(*copy);
    }
    for (const Held& each : InstancesOf(instance)) ReachOrphans(*each);
  }

 private:
  void TakeAway(Feature& feature, Life next) {
    const Held keep(&feature);
    const bool staysBelow = feature.isCopy && !feature.father->IsLeaving();
    if (staysBelow && feature.wasAttachedByLoad) AwaitElement(feature);
    feature.fate = next;
    Tell(feature, KIVComponentLive, KIVComponentRemoved);
    const std::uint64_t serial = LastSerial();
    ReachDependents(feature);
    if (feature.life == Life::Gone) return;
    SetLife(feature, next);
    if (LastSerial() != serial) ReachDependents(feature);  // Extensions have asked for more copies.
  }

  HeldList m_back;
};

/// Whether the deletion that is beginning cannot be undone.
bool EndsForGood(const Feature& feature, bool goesWithAnother) {
  if (!goesWithAnother) return !feature.isCopy && !IsRecording(*StoreOf(feature));
  if (feature.father->knowsItIsGone) return true;
  return !feature.id.number && feature.reference && feature.reference->knowsItIsGone;
}

void TakeDependentsAlong(Feature& feature) {
  try {
    for (const Held& dependent : DependentsOf(feature)) Remove(*dependent);
  } catch (...) {
    if (feature.life != Life::Gone) {
      feature.fate = feature.life;
      feature.knowsItIsGone = false;
      Wave().ReachDependents(feature);
      Tell(feature, KIVComponentRemoved, KIVComponentLive);
    }
    throw;
  }
}

void ReleaseInstances(Feature& feature, Cause cause) {
  for (const Held& instance : InstancesOf(feature)) {
    if (instance->reference != &feature) continue;
    Store& store = *StoreOf(*instance);
    if (instance->life == Life::Gone) {
      SetReference(*instance, nullptr);
    } else if (!instance->isCopy) {
      SetReference(*instance, &StandInFor(store, feature, cause));
      Wave().ReachOrphans(*instance);
    } else if (!instance->id.number || cause == Cause::Deletion) {
      Purge(*instance, cause);
    } else {
      SetReference(*instance, nullptr);
      Refresh(*instance);
    }
  }
}

void ReleasePointers(Feature& feature, Cause cause) {
  for (Pointer* pointer : PointersAt(feature)) {
    Store* const store = StoreOf(*pointer->holder);
    const bool isForeign = store && store != StoreOf(feature);
    Retarget(*pointer, isForeign ? &StandInFor(*store, feature, cause) : nullptr);
  }
}

void ReleaseSessionState(Feature& feature) {
  World& world = World::Get();
  world.unsettled.erase(feature.serial);
  world.lostCopies.erase(feature.serial);
  SetFlavor(feature, DEFAULT_PRIORITY);
  (void)ClearSuspicion(feature);
  if (!feature.rare) return;
  DropDependencies(feature);
  for (const CountedPointer& counted : std::exchange(feature.rare->countedPointers, {})) {
    if (counted.locked && StoreOf(counted.locked)) KIVUnLockDocument(counted.locked);
  }
}

/// Makes the copy that CopyOf has not found. If there is one that has lost the element, `waiting`,
/// that one gets the element back instead. Not inlined, since mostly CopyOf finds the copy.
[[gnu::noinline]] Feature* MakeCopy(Feature& father, Feature& element, Feature* waiting) {
  if (!father.IsAlive() || !element.IsAlive() || !element.role) return nullptr;
  if (waiting) {
    AttachCopy(*waiting, element);
    return waiting->IsAlive() ? waiting : nullptr;
  }
  if (father.StateOf(*element.role) & (Slot::kUnset | Slot::kFrozen)) return nullptr;

  Feature* const copy = new Feature(father, element);
  copy->goesWithItsStep = IsNewInOpenStep(father);
  father.copies.Insert(*copy);
  ListAmongInstances(*copy).Insert(*copy);
  return copy;
}

}  // namespace

Feature& Create(const StartUp& type, Feature* reference, Container& container,
                const KIVUnicodeString& name) {
  const WholeChange whole;
  Feature& feature = *new Feature(&type, &container);
  feature.name = name;
  feature.timeStamp = feature.updateStamp = NextStamp(0);
  SetReference(feature, reference);
  Restate(feature);
  RecordCreation(feature);
  return feature;
}

Feature* Instantiate(Feature& reference, Container* container, const KIVUnicodeString& name) {
  if (!reference.IsAlive() || !container || container->store.isClosing) return nullptr;
  return &Create(*reference.type, &reference, *container, name);
}

Feature* ExistingCopy(const Feature& father, const Feature& element) {
  return father.copies.Find(element.Origin().number,
                            [&](const Feature& copy) { return copy.reference == &element; });
}

Feature* CopyOf(Feature& father, Feature& element) {
  const KIVFeatureId origin = element.Origin();
  Feature* waiting = nullptr;
  Feature* const copy = father.copies.Find(origin.number, [&](Feature& candidate) {
    if (candidate.reference == &element) return true;
    if (candidate.Origin() == origin && IsDetached(candidate)) waiting = &candidate;
    return false;
  });
  if (!copy) return MakeCopy(father, element, waiting);
  return copy->IsAlive() ? copy : nullptr;
}

Life LifeAllowed(const Feature& feature) {
  if (!feature.father) return Life::Alive;
  const Feature& father = *feature.father;
  const Life above = std::min(father.fate, Life::Removed);
  if (!feature.isCopy || above == Life::Removed) return above;
  if (father.StateOf(*feature.role) & (Slot::kUnset | Slot::kFrozen)) return Life::Removed;

  const Feature* const element = feature.reference;
  if (!element) {
    // The user may have an older file of the reference for a day, which lacks the element. What the
    // copy has stored must outlast that.
    const bool isAway = above != Life::Alive || ChainBreaksOff(father);
    if (feature.isLeftOver) return std::max(above, isAway ? Life::Dormant : Life::Absent);
    return std::max(above, isAway && feature.role->isKept ? Life::Alive : Life::Dormant);
  }
  const bool isElsewhere = StoreOf(*element) != StoreOf(feature);
  if (element->fate == Life::Removed && isElsewhere && !HasExchangedElement(feature)) {
    return std::max(above, Life::Absent);
  }
  const bool isShown =
      element->father && element->father == father.reference && !element->role->isShared;
  return isShown ? std::clamp<Life>(element->fate, above, Life::Removed) : Life::Removed;
}

void Refresh(Feature& feature) { Wave().Reach(feature); }

void JoinFather(Feature& feature, Feature& father, const Key& role, int index) {
  feature.father = &father;
  feature.role = &role;
  if (feature.isCopy) {
    father.copies.Insert(feature);
    NoteRemovedCopy(feature);
  } else {
    ElementList& elements = father.MakeSlot(role).MakeElements();
    if (index < elements.Size()) NoteNamesChanged();
    elements.InsertAt(std::min(index, elements.Size()), feature);
  }
}

void LeaveFather(Feature& feature) {
  if (!feature.father) return;
  if (feature.isCopy) {
    ForgetRemovedCopy(feature);
    feature.father->copies.Erase(feature);
  } else {
    feature.father->OwnElements(*feature.role)->Erase(feature);
    NoteNamesChanged();
  }
  feature.father = nullptr;
  feature.role = nullptr;
}

void ForgetRemovedCopy(Feature& feature) {
  if (feature.isCopy && feature.isRemoved)
    std::erase(feature.father->rare->removedCopies, &feature);
}

void NoteRemovedCopy(Feature& feature) {
  if (!feature.isCopy || !feature.isRemoved) return;
  feature.father->MakeRare().removedCopies.push_back(&feature);
  World::Get().unsettled[feature.father->serial] = feature.father;
}

void Delete(Feature& feature) {
  if (!feature.IsWritable() || feature.IsLeaving()) return;
  const WholeChange whole;
  const Held keep(&feature);
  const Life allowed = LifeAllowed(feature);
  const bool goesWithAnother = allowed >= Life::Absent;
  feature.fate = goesWithAnother ? allowed : Life::Removed;
  if (EndsForGood(feature, goesWithAnother)) {
    TellGone(feature);
  } else {
    Tell(feature, KIVComponentLive, KIVComponentRemoved);
  }
  TakeDependentsAlong(feature);
  if (feature.life == Life::Gone) return;

  // The removal is recorded before TakeOut, so an undo puts the feature back into its father's list
  // before it comes alive. A removal that the history does not record is held by `unrecorded`, and
  // the end of that purges the feature: no undo can bring it back.
  const std::unique_ptr<Entry> unrecorded = goesWithAnother ? nullptr : SetRemoved(feature, true);
  Wave wave;
  wave.ReachDependents(feature);  // Those that refused to be removed, and copies made meanwhile.
  SetLife(feature, goesWithAnother ? LifeAllowed(feature) : Life::Removed);
  if (!goesWithAnother && feature.father && !feature.isCopy) TakeOut(feature);
}

bool Remove(Feature& feature) {
  if (!feature.IsAlive() || feature.IsLeaving()) return true;
  const Held keep(&feature);
  if (feature.isInLifeCycle) {  // Its LifeCycleObject calls Remove again.
    Delete(feature);
    return true;
  }
  struct InLifeCycle {
    explicit InLifeCycle(Feature& feature) : feature(feature) { feature.isInLifeCycle = true; }
    ~InLifeCycle() { feature.isInLifeCycle = false; }
    Feature& feature;
  } const scope(feature);
  LifeCycleObject_var(&feature)->remove(0);
  return !feature.IsAlive();
}

void TellGone(Feature& feature) {
  if (feature.knowsItIsGone) return;
  feature.knowsItIsGone = true;
  Tell(feature, feature.IsAlive() ? KIVComponentLive : KIVComponentRemoved, KIVComponentGone);
}

void Purge(Feature& feature, Cause cause) {
  if (feature.life == Life::Gone) return;
  const Held keep(&feature);
  TellGone(feature);
  if (feature.life == Life::Gone) return;
  SetLife(feature, Life::Gone);

  // Purges the children from the end, where a list gives up an entry most cheaply. The feature
  // leaves its own father last: the links that other documents get to its children contain its
  // address.
  const HeldList children = ChildrenOf(feature);
  for (auto child = children.rbegin(); child != children.rend(); ++child) {
    Purge(**child, cause);
    // Purge returned at once: it was under way for that child already.
    if ((*child)->father == &feature) LeaveFather(**child);
  }
  ReleaseInstances(feature, cause);
  ReleasePointers(feature, cause);
  ReleaseSessionState(feature);

  feature.DropSlots();
  feature.name = feature.Name();
  feature.hasOwnName = true;
  SetReference(feature, nullptr);
  if (feature.father && !feature.isCopy) NoteChanged(*feature.father);
  LeaveFather(feature);
  if (feature.id.number) Unlist(feature);
  feature.isCopy = false;
  feature.container = nullptr;
  feature.instances.reset();
  feature.Release();
}

void Bury(Feature& removed) {
  removed.isBuried = true;
  if (!removed.isInFile) Purge(removed, Cause::Deletion);
}

bool HasEnded(const Feature& feature) {
  if (feature.IsAlive()) return false;
  const Feature* level = &feature;
  while (level->father && !level->isBuried) level = level->father;
  return level->isBuried || feature.life == Life::Gone;
}

}  // namespace kiv_feature
