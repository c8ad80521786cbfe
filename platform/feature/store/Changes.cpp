#include "platform/feature/store/Changes.h"

#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Kept.h"
#include "platform/feature/store/Links.h"
#include "platform/feature/store/Reattaching.h"
#include "platform/feature/store/Update.h"
#include "platform/system/KIVPin.h"

namespace kiv_feature {
namespace {

/// Has the document saved again. To one whose making the user has undone, only an edit does that.
/// An undo, a redo and a FollowingChange are none.
void MarkChanged(const Store& store, bool isOnlyMark) {
  const bool isEdit = !isOnlyMark && !FollowingChange::IsOpen() && KIVSpecGetUndoRedoMode() == 0;
  isEdit ? store.host->MarkChanged() : store.host->MarkOutdatedByLoad();
}

// Base of all changes. Between a change and its replay, a program may have changed the features in
// ways that were not recorded. So Swap takes nothing for granted: when its feature is Gone, or the
// place for it has vanished, it does nothing.
class Change : public Entry {
 public:
  void Replay(bool) final {
    Feature& holder = *m_holder;
    if (HasEnded(holder)) return;
    std::swap(holder.timeStamp, m_timeStamp);
    NoteStampReplaced(m_timeStamp, holder.timeStamp);
    Swap(holder);
    if (holder.life == Life::Gone) return;
    Restate(holder);
    NoteChanged(holder);
    if (MustBeSaved()) MarkChanged(*StoreOf(holder), IsOnlyMark());
  }
  void ListTouched(FeatureList& touched) const override { touched.push_back(m_holder); }

  Feature& Holder() const { return *m_holder; }
  /// Whether the change must be recorded even when the same step has made the feature. The undo of
  /// that step removes the feature with all its values, and the redo brings it back with them. So a
  /// value needs an entry only if other entries of the step may read it during the replay.
  virtual bool MattersDuringReplay() const { return true; }

 protected:
  /// Gives the holder a number, unless it has one. A copy without a number is purged when the
  /// feature that it is a copy of goes, and the history could not replay this change any more.
  Change(Feature& holder, std::int32_t timeStamp) : m_holder(&holder), m_timeStamp(timeStamp) {
    Number(holder);
  }
  explicit Change(Feature& holder) : Change(holder, NextStamp(TimeStampOf(holder))) {}

  virtual void Swap(Feature& holder) = 0;
  virtual bool MustBeSaved() const { return true; }

 private:
  const KIVPin<Feature> m_holder;
  std::int32_t m_timeStamp;
};

std::int32_t NextStampOf(const Feature& holder, const Key& key) {
  const Slot* const slot = holder.FindSlot(key);
  return NextStamp(slot ? slot->stamp : 0);
}

/// A change that gives one attribute a new stamp.
class AttributeChange : public Change {
 protected:
  AttributeChange(Feature& holder, const Key& key)
      : Change(holder), m_stamp(NextStampOf(holder, key)), m_key(key) {}

  /// Exchanges the stamp of the slot, and gives the slot. The caller then calls DropSlotIfBlank.
  Slot& SwapStamp() {
    ++m_key.changeCount;
    Slot& slot = Holder().MakeSlot(m_key);
    std::swap(slot.stamp, m_stamp);
    NoteStampReplaced(m_stamp, slot.stamp);
    return slot;
  }

  std::int32_t m_stamp;
  const Key& m_key;
};

/// Makes a change of class C. The change is recorded before it is made, so that what extensions
/// change in answer is recorded after it.
template <class C, class... Arguments>
std::unique_ptr<Entry> Perform(Arguments&&... arguments) {
  const WholeChange whole;
  std::unique_ptr<Entry> entry = std::make_unique<C>(std::forward<Arguments>(arguments)...);
  C& change = static_cast<C&>(*entry);
  Store& store = *StoreOf(change.Holder());
  if (IsRecording(store) && (!IsNewInOpenStep(change.Holder()) || change.MattersDuringReplay())) {
    Record(store, std::move(entry));
  }
  change.Replay(false);
  return entry;
}

template <class C, class... Arguments>
void PerformOn(Feature& holder, const Key& key, Arguments&&... arguments) {
  const Held keep(&holder);
  Perform<C>(holder, key, std::forward<Arguments>(arguments)...);
  if (key.observerCount > 0) MarkObserversOf(holder, key);
}

class RemovalChange : public Change {
 public:
  RemovalChange(Feature& feature, bool isRemoved)
      : Change(feature, feature.timeStamp), m_isOfCopy(feature.isCopy), m_isRemoved(isRemoved) {
    if (feature.isCopy) m_listStamp = NextStampOf(*feature.father, *feature.role);
  }

  /// When the history drops this entry, no undo can bring back the feature that the entry has
  /// removed, so Bury is called for it. Not for a copy: the user can still bring that back by a
  /// synchronization of its father, and an undo of AdoptAsCopy may need it
  /// (Histories.ARemovalFromAnInstanceIsBackAfterTheUndoOfWhatGaveItsPlaceAway).
  ~RemovalChange() override {
    Feature& feature = Holder();
    if (m_isOfCopy || m_isRemoved) return;
    if (!feature.isRemoved || feature.isCopy || feature.life == Life::Gone) return;
    Bury(feature);
  }

 protected:
  void Swap(Feature& feature) override {
    const bool wasRemoved = feature.isRemoved;
    ForgetRemovedCopy(feature);
    feature.isRemoved = std::exchange(m_isRemoved, wasRemoved);
    NoteRemovedCopy(feature);
    if (feature.isCopy) SwapListStamp(*feature.father, *feature.role);
    Refresh(feature);
  }

 private:
  /// Exchanges the stamp of the father's list, since a copy was removed from the list or is back.
  /// For an own element, PlaceChange does that.
  void SwapListStamp(Feature& father, const Key& role) {
    Slot& slot = father.MakeSlot(role);
    std::swap(slot.stamp, m_listStamp);
    NoteStampReplaced(m_listStamp, slot.stamp);
    father.DropSlotIfBlank(role);
    NoteChanged(father);
  }

  std::int32_t m_listStamp = 0;
  const bool m_isOfCopy;
  bool m_isRemoved;
};

class CreationChange final : public RemovalChange {
 public:
  explicit CreationChange(Feature& feature) : RemovalChange(feature, true) {}

 private:
  void Swap(Feature& feature) override {
    RemovalChange::Swap(feature);
    if (!feature.isRemoved || !feature.father || feature.isCopy) return;
    // The undo of the creation still finds the feature below a father: it got there outside a
    // transaction, so no other entry takes it out.
    NoteChanged(*feature.father);
    LeaveFather(feature);
  }
};

/// Whether two slots with the same key have the same value. Lists of several pointers count as
/// different.
bool HaveSameValue(const Slot& one, const Slot& other) {
  if (one.state != other.state || one.Size() != other.Size()) return false;
  const auto areEqual = [&]<class T>(T) {
    return std::ranges::equal(one.Plain<T>(), other.Plain<T>());
  };
  if (one.key->HoldsTexts()) return areEqual(KIVUnicodeString());
  if (one.key->HoldsIntegers()) return areEqual(std::int32_t());
  if (one.key->kind == tk_double) return areEqual(double());
  if (one.Size() != 1) return one.Size() == 0;
  const Pointer &first = one.Pointers()->At(0), &second = other.Pointers()->At(0);
  return first.target == second.target && first.wasBound == second.wasBound;
}

/// Exchanges the value of one attribute. `m_slot` holds the other value, with its key and stamp.
class ValueChange final : public Change {
 public:
  ValueChange(Feature& holder, const Key& key, Slot&& slot)
      : Change(holder), m_slot(std::move(slot)) {
    if (m_slot.stamp == 0) m_slot.stamp = NextStampOf(holder, key);
  }

  /// Whether a value needs an entry although the step has made the feature. Pointers, texts,
  /// integers and states do, except the first text of the feature. Reals, such as a position, need
  /// one only if the feature has other slots: a redo makes these anew, so they would end up behind
  /// the slot of the reals.
  bool MattersDuringReplay() const override {
    if (m_slot.key->HoldsTexts()) return !GoesWithFirstText(Holder());
    const auto isOther = [this](const Slot& slot) { return slot.key != m_slot.key; };
    return m_slot.key->kind != tk_double || std::ranges::any_of(Holder().Slots(), isOther);
  }

  bool IsInVain() const override {
    const Slot* const present = Holder().FindSlot(*m_slot.key);
    return present && HaveSameValue(*present, m_slot);
  }

  /// Whether `slot` holds the value that this change has replaced by another one.
  bool HasReplaced(const Slot& slot) const {
    return m_slot.key == slot.key && HaveSameValue(m_slot, slot) && !IsInVain();
  }

 private:
  static void Use(const Slot& slot, bool isInUse) {
    if (const PointerList* const pointers = slot.Pointers()) {
      pointers->ForEach([isInUse](Pointer& pointer) { SetInUse(pointer, isInUse); });
    }
  }

  // Raises `anchors` until the end, so that the holder counts as stored. Then Use counts the
  // pointers of both slots, even if the holder is to be stored with only one of them.
  void Swap(Feature& holder) override {
    ++holder.anchors;
    Restate(holder);
    const Key& key = *m_slot.key;
    ++key.changeCount;
    Slot& slot = holder.MakeSlot(key);
    slot.Swap(m_slot);
    NoteStampReplaced(m_slot.stamp, slot.stamp);
    Use(slot, true);
    Use(m_slot, false);
    holder.DropSlotIfBlank(key);
    --holder.anchors;
  }

  Slot m_slot;
};

/// When a program writes a text and then the former one again, as for a name that was refused, the
/// second write takes the entry of the first one back. So the two leave no step.
bool TakeBackLatest(const Feature& holder, const Slot& slot) {
  if (!slot.key->HoldsTexts() || !IsRecording(*StoreOf(holder))) return false;
  Entry* const latest = LatestEntry();
  if (!latest || typeid(*latest) != typeid(ValueChange)) return false;
  auto& change = static_cast<ValueChange&>(*latest);
  if (&change.Holder() != &holder || !change.HasReplaced(slot)) return false;
  change.Replay(true);
  DropLatestEntry();
  return true;
}

class StateChange final : public AttributeChange {
 public:
  StateChange(Feature& holder, const Key& key, std::uint8_t state)
      : AttributeChange(holder, key), m_state(state) {}

 private:
  void Swap(Feature& holder) override {
    Slot& slot = SwapStamp();
    // Of an attribute that does not own, only the bits of kDeclaration are swapped: ValueChange
    // swaps those that tell whether there is a value.
    const int swapped = m_key.Owns() ? UINT8_MAX : Slot::kDeclaration;
    const int difference = (slot.state ^ m_state) & swapped;
    slot.state ^= difference;
    m_state ^= difference;
    if (slot.state & Slot::kFrozen) World::Get().unsettled[holder.serial] = &holder;
    holder.DropSlotIfBlank(m_key);
    if (!m_key.Owns()) return;
    for (const Held& copy : CopiesBelow(holder)) {
      if (copy->role == &m_key) Refresh(*copy);
    }
  }

  std::uint8_t m_state;
};

/// Inserts a pointer into a list, or takes one out. While the pointer is not in the list, the
/// change owns it.
class PointerChange final : public AttributeChange {
 public:
  PointerChange(Feature& holder, const Key& key, int index, std::unique_ptr<Pointer> pointer)
      : AttributeChange(holder, key), m_pointer(std::move(pointer)), m_index(index) {}

 private:
  void Swap(Feature& holder) override {
    if (!(holder.StateOf(m_key) & Slot::kHasValue)) return;
    PointerList& list = SwapStamp().MakePointers();
    if (m_pointer) {
      m_index = std::min(m_index, list.Size());
      list.InsertAt(m_index, *m_pointer);
      SetInUse(*m_pointer.release(), true);
    } else if (m_index < list.Size()) {
      m_pointer.reset(&list.At(m_index));
      list.Erase(*m_pointer);
      SetInUse(*m_pointer, false);
    }
  }

  std::unique_ptr<Pointer> m_pointer;
  int m_index;
};

/// How an element stands in one attribute of the holder.
struct Standing {
  enum Kind : std::uint8_t { Outside, Own, LeftOver, Copy };

  Kind kind = Outside;
  int index = 0;          ///< Among the own elements.
  KIVFeatureId origin;    ///< Of a copy.
  KIVUnicodeString name;  ///< Empty for a copy, which shows the name of its element.
};

class PlaceChange final : public AttributeChange {
 public:
  PlaceChange(Feature& holder, const Key& key, Feature& element, Standing standing)
      : AttributeChange(holder, key), m_element(&element), m_standing(std::move(standing)) {
    Number(element);
  }

  void ListTouched(FeatureList& touched) const override {
    Change::ListTouched(touched);
    touched.push_back(m_element);
  }

 private:
  static Standing StandingOf(const Feature& element) {
    if (!element.father) return {Standing::Outside, 0, {}, element.name};
    if (element.isCopy) return {Standing::Copy, 0, element.Origin(), {}};
    const int index = element.father->OwnElements(*element.role)->IndexOf(element);
    return {element.isLeftOver ? Standing::LeftOver : Standing::Own, index, {}, element.name};
  }

  bool IsPossible(const Feature& holder, const Feature& element) const {
    if (HasEnded(element)) return false;
    const ElementList* const own = holder.OwnElements(m_key);
    const bool becomesOwn =
        m_standing.kind == Standing::Own || m_standing.kind == Standing::LeftOver;
    if (becomesOwn && element.isCopy && element.isRemoved) return false;
    if (becomesOwn && !m_key.isList && own && own->Size() > 0 && own->Last() != &element)
      return false;
    if (m_standing.kind == Standing::Copy) {
      const Feature* const other = OtherCopy(holder, element);
      if (other && other->id.number) return false;
    }
    if (!element.father) return !IsOrLiesBelow(holder, &element);
    return element.father == &holder && (element.isCopy || element.role == &m_key);
  }

  /// The copy that the father has already made for the same element, because a program has asked
  /// for it meanwhile; else null. When `element` was made while its father's reference was not
  /// loaded, its own reference is found there by name.
  Feature* OtherCopy(const Feature& father, const Feature& element) const {
    const bool hasReference = element.reference && StoreOf(*element.reference);
    const Feature* const copied =
        hasReference ? element.reference : NamesakeInReference(father, m_key, element);
    return copied ? ExistingCopy(father, *copied) : nullptr;
  }

  /// Turns the element into a copy below the father. Ends with CountUse, because a stored feature
  /// counts as a user of its reference, and a copy does not.
  void BecomeCopy(Feature& element, const Feature& father, KIVFeatureId origin) const {
    Feature* const other = OtherCopy(father, element);
    if (other && !other->id.number) Purge(*other, Cause::Unloading);
    if (!element.reference || !StoreOf(*element.reference)) SetReference(element, nullptr);
    Feature* const reference = element.reference;
    element.isCopy = true;
    element.SetOrigin(reference ? reference->Origin() : origin);
    if (element.isStored) CountUse(element, reference, -1);
  }

  /// The attribute of the holder into which this change puts `element`: its own `m_key`. But a copy
  /// goes where the feature that it is a copy of stands now, for that may have moved to another
  /// attribute.
  const Key& RoleOf(const Feature& element) const {
    const bool follows = element.isCopy && element.reference && element.reference->role;
    return follows ? *element.reference->role : m_key;
  }

  static void CeaseToBeCopy(Feature& element, const KIVUnicodeString& name) {
    element.name = name;
    element.isCopy = false;
    if (element.isStored) CountUse(element, element.reference, 1);
    if (!element.reference) SetReference(element, element.type->feature);
  }

  void Swap(Feature& holder) override {
    Feature& element = *m_element;
    if (std::exchange(m_wasImpossible, false)) return;  // The change was not made.
    m_wasImpossible = !IsPossible(holder, element);
    if (m_wasImpossible) return;
    const Standing next = std::exchange(m_standing, StandingOf(element));
    const Standing& before = m_standing;
    const bool willBeCopy = next.kind == Standing::Copy;
    const bool converts = element.isCopy != willBeCopy;

    // Other documents name the copy by its place below its father, and another copy gets that place
    // now. A pointer that found this one through a stored link goes to the new copy. A pointer that
    // a program has aimed at this feature stays with it
    // (Links.WrittenAgainAsTheyAreStayWithThePlaceThatTheyName).
    if (element.isCopy && next.kind == Standing::Outside) {
      ReleaseForeignPointers(element, Release::Bound);
    }
    // One more in `anchors` makes the element count as stored until the change is complete.
    ++element.anchors;
    Restate(element);
    SwapStamp();
    LeaveFather(element);
    if (converts)
      willBeCopy ? BecomeCopy(element, holder, next.origin) : CeaseToBeCopy(element, next.name);
    const bool isLacking = willBeCopy && IsDetached(element) && !ChainBreaksOff(holder);
    element.isLeftOver = next.kind == Standing::LeftOver || isLacking;
    if (next.kind != Standing::Outside) JoinFather(element, holder, RoleOf(element), next.index);
    holder.DropSlotIfBlank(m_key);
    const int fathers = (next.kind != Standing::Outside) - (before.kind != Standing::Outside);
    if (element.isStored) CountUse(element, &holder, fathers);
    --element.anchors;

    if (converts) {
      ReleaseLoadedCopies(element);
      SpreadOrigin(element);
    }
    if (converts && next.kind == Standing::Outside) ReleaseCopiesOf(element, holder, m_key);
    const bool goes = next.kind == Standing::Outside && !element.IsAlive();
    if (goes && before.kind == Standing::LeftOver) LeaveToFormer(element);
    if (converts || fathers != 0) Follow(element, converts);
  }

  static void Follow(Feature& element, bool converts) {
    NoteChanged(element);
    if (converts && element.isCopy && IsDetached(element)) ReattachCopy(element);
    Refresh(element);
    RefreshCopiesOf(element);
  }

  static void RefreshCopiesOf(const Feature& element) {
    ForEachCopyOf(element, [&](Feature& copy) {
      const bool changesRole = element.role && copy.role != element.role;
      if (changesRole) {
        copy.role = element.role;
        NoteChanged(copy);
      }
      Refresh(copy);
      if (changesRole) RefreshCopiesOf(copy);
    });
  }

  const KIVPin<Feature> m_element;
  Standing m_standing;
  bool m_wasImpossible = false;
};

class ReferenceChange final : public Change {
 public:
  ReferenceChange(Feature& feature, Feature* reference)
      : Change(feature), m_other(&feature, nullptr, reference), m_hasOther(reference != nullptr) {}

 private:
  void Swap(Feature& feature) override {
    if (feature.isCopy) return;
    Feature* next = m_other.target;
    if (m_hasOther && (!next || IsOrDerivesFrom(*next, &feature))) {
      next = &DeletedStandIn();
    }
    m_other.Aim(feature.reference);
    m_hasOther = feature.reference != nullptr;
    SetReference(feature, next);
    TakeTypeOfReference(feature);
    Reattach(feature);
  }

  // A Pointer, since that leads to a stand-in while the other reference is not loaded.
  Pointer m_other;
  bool m_hasOther;
};

/// Exchanges the identities of two features. When a removed feature loses its identity, its copies
/// keep that as their origin: all come back together when this is undone.
class IdChange final : public Change {
 public:
  IdChange(Feature& feature, KIVFeatureId id)
      : Change(feature), m_id(id), m_birthOfOther(feature.id.birth) {}

 private:
  void Swap(Feature& feature) override {
    const KIVFeatureId former = feature.id;
    Feature* const other = StoreOf(feature)->members.Find(m_id.number);
    // When the feature gets its new identity for the first time, pointers from other documents stay
    // with the feature. During an undo or redo, they look for the feature that has the identity
    // under which they were stored.
    if (KIVSpecGetUndoRedoMode()) ReleaseForeignPointers(feature);
    if (other && other != &feature) ReleaseForeignPointers(*other);
    const std::uint32_t birthOfOther = other ? other->id.birth : m_id.birth;
    ExchangeIds(feature, m_id, m_birthOfOther);
    m_birthOfOther = birthOfOther;
    m_id = former;
    for (Feature* const renamed : {&feature, other}) {
      if (!renamed) continue;
      if (renamed->life >= Life::Removed) {
        RefreshAllCopiesOf(*renamed);
        continue;
      }
      ReleaseLoadedCopies(*renamed);
      SpreadOrigin(*renamed);
    }
  }

  /// For a removed feature that has lost its identity: its copies in other documents are refreshed.
  /// What was saved for them belongs to copies of the feature that has the identity now.
  static void RefreshAllCopiesOf(const Feature& removed) {
    ForEachCopyOf(removed, [](Feature& copy) {
      if (copy.wasAttachedByLoad) AwaitElement(copy);
      Refresh(copy);
      RefreshAllCopiesOf(copy);
    });
  }

  KIVFeatureId m_id;
  /// For the feature that has the number of `m_id` now: the `birth` (KIVFeatureId) that it gets
  /// together with the holder's number. When `m_id` comes from another document, its birth is not
  /// that of this feature; so the undo finds the right one here.
  std::uint32_t m_birthOfOther;
};

class NameChange final : public Change {
 public:
  NameChange(Feature& feature, const KIVUnicodeString& name) : Change(feature), m_name(name) {}

 private:
  void Swap(Feature& feature) override {
    const bool hadOwnName = feature.hasOwnName;
    feature.hasOwnName = std::exchange(m_hasOwnName, hadOwnName);
    std::swap(feature.name, m_name);
    NoteNamesChanged();
  }

  bool m_hasOwnName = true;
  KIVUnicodeString m_name;
};

class StampChange final : public Change {
 public:
  StampChange(Feature& feature, std::int32_t timeStamp, Mark mark, std::int32_t updateStamp,
              bool isFoundAgain = false)
      : Change(feature, timeStamp),
        m_updateStamp(updateStamp),
        m_mark(mark),
        m_isOnlyMark(timeStamp == feature.timeStamp && updateStamp == feature.updateStamp),
        m_isFoundAgain(isFoundAgain) {
    if (updateStamp == feature.updateStamp || !feature.rare) return;
    for (const auto& [name, input] : feature.rare->inputs) {
      m_seen.emplace_back(name, UpdateStampOf(*input.feature));
    }
  }

  bool IsOnlyMark() const override { return m_isOnlyMark; }
  bool IsInVain() const override {
    return m_mark == Mark(Holder().mark) && m_updateStamp == Holder().updateStamp;
  }

  /// When the feature was made in the same step, its mark (see Mark) needs an entry only if others
  /// look at the mark during an undo or redo: observers of the feature, or what is made from it.
  bool MattersDuringReplay() const override { return Holder().rare || Holder().instances; }

 private:
  void Swap(Feature& feature) override {
    const Mark mark = feature.mark;
    feature.mark = std::exchange(m_mark, mark);
    std::swap(feature.updateStamp, m_updateStamp);
    NoteStampReplaced(m_updateStamp, feature.updateStamp);
    for (auto& [name, stamp] : m_seen) {
      const auto input = feature.rare->inputs.find(name);
      if (input != feature.rare->inputs.end()) std::swap(input->second.seenStamp, stamp);
    }
    if (!m_seen.empty()) Suspect(feature);  // an undo brings back what it had missed
    NoteUpdateState(feature, feature.updateStamp != m_updateStamp);
  }

  bool MustBeSaved() const override { return !m_isFoundAgain; }

  std::int32_t m_updateStamp;
  /// The stamps of the inputs that an update has seen.
  std::vector<std::pair<DependencyName, std::int32_t>> m_seen;
  Mark m_mark;
  const bool m_isOnlyMark;
  const bool m_isFoundAgain;
};

}  // namespace

void RecordCreation(Feature& feature) {
  Store& store = *StoreOf(feature);
  feature.goesWithItsStep = IsRecording(store);
  if (feature.goesWithItsStep) Record(store, std::make_unique<CreationChange>(feature));
  MarkChanged(store, /*isOnlyMark=*/false);
}

std::unique_ptr<Entry> SetRemoved(Feature& feature, bool isRemoved) {
  return Perform<RemovalChange>(feature, isRemoved);
}

Slot NewSlot(const Feature& holder, const Key& key, std::uint8_t state) {
  Slot slot(key);
  slot.state = (holder.StateOf(key) & Slot::kDeclaration) | state;
  return slot;
}

void WriteSlot(Feature& holder, Slot slot) {
  const Key& key = *slot.key;
  if (key.Owns()) return WriteState(holder, key, slot.state);
  if (TakeBackLatest(holder, slot)) return;
  PerformOn<ValueChange>(holder, key, std::move(slot));
}

void WriteState(Feature& holder, const Key& key, std::uint8_t state) {
  PerformOn<StateChange>(holder, key, state);
}

void InsertPointer(Feature& holder, const Key& key, int index, Feature* target) {
  PerformOn<PointerChange>(holder, key, index, std::make_unique<Pointer>(&holder, &key, target));
}

void ErasePointer(Feature& holder, const Key& key, int index) {
  PerformOn<PointerChange>(holder, key, index, nullptr);
}

void PutIn(Feature& element, Feature& father, const Key& role, int index) {
  if (element.isCopy) TakeLoadedCopiesAlong(element);
  const bool isLeftOver = element.isCopy || element.isLeftOver;
  PerformOn<PlaceChange>(
      father, role, element,
      Standing{isLeftOver ? Standing::LeftOver : Standing::Own, index, {}, element.Name()});
}

void PutInAsCopy(Feature& element, Feature& father, const Key& role, KIVFeatureId origin) {
  if (!element.isCopy) TakeLoadedCopiesAlong(element);
  PerformOn<PlaceChange>(father, role, element, Standing{Standing::Copy, 0, origin, {}});
}

void TakeOut(Feature& element) {
  if (element.isCopy) TakeLoadedCopiesAlong(element);
  PerformOn<PlaceChange>(*element.father, *element.role, element,
                         Standing{Standing::Outside, 0, {}, element.Name()});
}

void WriteReference(Feature& feature, Feature* reference) {
  Perform<ReferenceChange>(feature, reference);
}

void WriteId(Feature& feature, KIVFeatureId id) { Perform<IdChange>(feature, id); }

void WriteName(Feature& feature, const KIVUnicodeString& name) {
  Perform<NameChange>(feature, name);
}

void WriteUpdateState(Feature& feature, Mark mark, std::int32_t updateStamp, bool isFoundAgain) {
  const bool isUpdated = updateStamp != feature.updateStamp;
  const std::int32_t timeStamp = isUpdated ? NextStamp(TimeStampOf(feature)) : feature.timeStamp;
  Perform<StampChange>(feature, timeStamp, mark, updateStamp, isFoundAgain);
}

void WriteTimeStamp(Feature& feature, std::int32_t stamp) {
  Perform<StampChange>(feature, stamp, Mark(feature.mark), feature.updateStamp);
}

}  // namespace kiv_feature
