/*
 * Answers which elements a feature shows in an owned attribute, and adds, replaces, moves or
 * removes them. Most questions first try SoleOwner, which finds the one feature in the chain of
 * references whose own list is enough. Otherwise a View is built down the chain, and each level
 * turns the elements of the level below into its own copies. Writes use a View to turn a position
 * into an index among the holder's own elements, then adopt the element as a copy or make it an
 * own one. For long lists, names are noted in a session-wide map that NoteNamesChanged
 * invalidates.
 */
#include "platform/feature/store/Elements.h"

#include <unordered_map>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIUserId.h"
#include "platform/document/KIVInit.h"
#include "platform/feature/store/Changes.h"
#include "platform/feature/store/Kept.h"
#include "platform/feature/store/Links.h"
#include "platform/feature/store/Values.h"
#include "platform/system/KIVSessionState.h"

namespace kiv_feature {
namespace {

// A list adds its own elements to the inherited ones, while a single element of its own hides the
// inherited one. An attribute marked kUnset or kFrozen inherits nothing, even when its slot is
// empty.
bool Inherits(const Feature& holder, const Key& key) {
  const Slot* const slot = holder.FindSlot(key);
  if (!slot) return true;
  return !(slot->state & (Slot::kUnset | Slot::kFrozen)) && (key.isList || slot->Size() == 0);
}

/// What the holder shows for an element of its reference: a copy or, in a `shared` attribute, the
/// element itself.
Feature* Shown(Feature& holder, const Key& key, Feature* element) {
  return !element || key.isShared ? element : CopyOf(holder, *element);
}

int CountOwn(const Feature& holder, const Key& key) {
  const ElementList* const own = holder.OwnElements(key);
  return own ? own->Size() : 0;
}

/// For the usual case, which needs no View: the one feature in the holder's chain of references
/// whose own elements the holder shows. Null when another feature of the chain adds or removes
/// elements, or when the chain leads to something that is not loaded.
const Feature* SoleOwner(const Feature& holder, const Key& key) {
  for (const Feature* level = &holder;; level = level->reference) {
    // A copy without reference has an element that is not loaded. Orphans may then have to be
    // counted, which takes a View.
    if (!level->reference) return level->isCopy ? nullptr : level;
    if (!level->reference->IsAlive()) return nullptr;
    // No elements are inherited from a StartUp, so this level's own list is the whole answer.
    if (level->reference->IsStartUp()) return level;
    // The removed copies of all attributes are in one list. A removal in another attribute
    // therefore also leads to the slower View, but to the same answer.
    const bool hasRemovals = level->rare && !level->rare->removedCopies.empty();
    if (hasRemovals || !Inherits(*level, key) || CountOwn(*level, key) > 0) return nullptr;
  }
}

/// As Shown, but the element may belong to any feature in the holder's chain of references.
Feature* ShownThroughChain(Feature& holder, const Key& key, Feature& element) {
  // The element's father must be in the chain, since the recursion ends there. The answer is built
  // on the way back: when C refers to B and B to A, an element of A becomes B's copy of it, then
  // C's copy of that copy. A null from one level stays null above it.
  if (&holder == element.father) return &element;
  return Shown(holder, key, ShownThroughChain(*holder.reference, key, element));
}

/// A snapshot of the elements that one feature shows in one owned attribute. The view of an
/// instance holds that of its reference, so that a question visits each level of a long chain once.
///
///   the reference shows            inlet    drain    outlet
///                                    │        ×        │         a gap: drain' was removed here
///   the holder shows     plug      inlet'            outlet'   own
///   index                 0          1                 2        3
///
/// First come orphans, like `plug`: stored copies whose element is not loaded.
class View : public KIVSlabAllocated {
 public:
  /// Loads the chain of references as far as the flavor allows. The functions below load nothing.
  View(Feature& holder, const Key& key, int flavor) : m_holder(holder), m_key(key) {
    const bool inherits = Inherits(holder, key);
    Feature* const reference = inherits ? Reference(holder, flavor) : nullptr;
    if (reference && !reference->IsStartUp()) {
      m_source = std::make_unique<View>(*reference, key, flavor);
      m_sourceCount = m_source->Count();
    }
    // The lowest level finds out whether the chain breaks off, and each level above takes over its
    // answer.
    m_mayHaveOrphans = m_source ? m_source->m_mayHaveOrphans : key.isKept && ChainBreaksOff(holder);
    if (inherits && m_mayHaveOrphans) FindOrphans();
    // Gaps are indexes in the source's list, so the source must be complete first. A shared
    // attribute shows the elements themselves, so it has no removed copies to look for.
    if (m_source && holder.rare && !key.isShared) FindGaps();
    m_own = holder.OwnElements(key);
  }

  // In the drawing above, one orphan, three elements of the reference and one gap make 1 + 3 - 1 =
  // 3, which is also the index of the first own element.
  int InheritedCount() const { return int(m_orphans.size()) + m_sourceCount - int(m_gaps.size()); }
  int Count() const { return InheritedCount() + (m_own ? m_own->Size() : 0); }

  Feature* At(int index) const {
    if (index < 0 || index >= Count()) return nullptr;
    if (index >= InheritedCount()) return &m_own->At(index - InheritedCount());
    if (index < int(m_orphans.size())) return m_orphans[index];
    index -= int(m_orphans.size());
    // The gaps must ascend, because each step can push the index onto the next gap. With gaps 1
    // and 2, index 1 becomes 2, then 3.
    for (const int gap : m_gaps) index += gap <= index;
    return Shown(m_holder, m_key, m_source->At(index));
  }

  int IndexOf(const Feature& element) const {
    const bool isBelow = element.father == &m_holder && element.role == &m_key;
    if (!element.IsAlive() || (!isBelow && !m_key.isShared)) return -1;
    if (isBelow && !element.isCopy) return InheritedCount() + m_own->IndexOf(element);
    if (isBelow && !element.reference) {
      const auto orphan = std::find(m_orphans.begin(), m_orphans.end(), &element);
      return orphan == m_orphans.end() ? -1 : int(orphan - m_orphans.begin());
    }
    // A copy is looked up one level down by the element that it was made from. A shared element is
    // the same feature at each level, so it is passed on as it is.
    const Feature& inSource = isBelow ? *element.reference : element;
    const int index = m_source ? m_source->IndexOf(inSource) : -1;
    if (index < 0) return -1;
    // Only gaps before the element move it forward. For outlet' the source answers 2, one gap lies
    // before it and one orphan comes first: 1 + 2 - 1 = 2.
    const auto gapsBefore = std::lower_bound(m_gaps.begin(), m_gaps.end(), index) - m_gaps.begin();
    return int(m_orphans.size()) + index - int(gapsBefore);
  }

  FeatureList All() const {
    FeatureList shown;
    if (m_sourceCount > 0) shown = m_source->All();
    // Makes room for a copy of each inherited element at once, so that the table need not grow
    // step by step during the loop.
    if (!m_key.isShared) m_holder.copies.Reserve(shown.size());
    for (Feature*& element : shown) element = Shown(m_holder, m_key, element);
    // The gaps are not consulted here: an element without a copy to show has become null and drops
    // out.
    std::erase(shown, nullptr);
    shown.insert(shown.begin(), m_orphans.begin(), m_orphans.end());
    if (!m_own) return shown;
    shown.reserve(shown.size() + m_own->Size());
    m_own->ForEach([&](Feature& element) { shown.push_back(&element); });
    return shown;
  }

 private:
  void FindOrphans() {
    m_holder.copies.ForEach([this](Feature& copy) {
      if (copy.role == &m_key && !copy.reference && copy.IsAlive()) m_orphans.push_back(&copy);
    });
    // The table of copies has no particular order. Sorting by the origin's number gives an orphan
    // the same index in each View, as long as the set of orphans stays the same.
    std::ranges::sort(m_orphans, {}, [](const Feature* copy) { return copy->Origin().number; });
  }

  void FindGaps() {
    for (const Feature* copy : m_holder.rare->removedCopies) {
      if (copy->IsAlive() || copy->role != &m_key || !copy->reference) continue;
      // The answer is -1 when the source no longer shows the element. Such a removal hides
      // nothing, and must not be subtracted from the count.
      const int index = m_source->IndexOf(*copy->reference);
      if (index >= 0) m_gaps.push_back(index);
    }
    std::sort(m_gaps.begin(), m_gaps.end());
  }

  Feature& m_holder;
  const Key& m_key;
  std::unique_ptr<const View> m_source;
  int m_sourceCount = 0;
  bool m_mayHaveOrphans = false;  // The attribute is `kept`, and the chain breaks off.
  std::vector<Feature*> m_orphans;
  std::vector<int> m_gaps;  // Indexes in the source's list whose copies were removed here.
  const ElementList* m_own = nullptr;
};

// Own lists with more elements than this are searched by name through LatestNames, shorter ones
// from start to end.
constexpr int kShortList = 32;
// Raised by NoteNamesChanged. LatestNames drops its map when this differs from the age that it has
// noted.
std::uint64_t namesAge = 0;

/// The names in the long list that was searched last.
class LatestNames {
 public:
  // The map serves one owner and one attribute at a time, so a search in another list starts it
  // afresh. It holds plain pointers and is not told of single changes: a new name or place in the
  // list must be reported through NoteNamesChanged.
  Feature* Find(const Feature& owner, const Key& key, const ElementList& own,
                const KIVUnicodeString& name) {
    if (m_owner != owner.serial || m_key != &key || m_age != namesAge) m_elements.clear();
    if (m_elements.empty()) m_count = 0;
    m_owner = owner.serial;
    m_key = &key;
    m_age = namesAge;
    // Goes on where the last call stopped: with 40 names noted and 43 elements in the list, only
    // indexes 40 to 42 are read.
    for (; m_count < own.Size(); ++m_count) {
      Feature& element = own.At(m_count);
      // For a name that occurs twice, emplace keeps the earlier entry, so the first element of
      // that name is found, as in the search of short lists.
      m_elements.emplace(element.Name(), &element);
    }
    const auto found = m_elements.find(name);
    return found == m_elements.end() ? nullptr : found->second;
  }

 private:
  std::uint64_t m_owner = 0;  // Its serial.
  const Key* m_key = nullptr;
  std::uint64_t m_age = 0;
  int m_count = 0;
  std::unordered_map<KIVUnicodeString, Feature*> m_elements;
};

/// Whether the feature is a copy with the same origin as a feature above it.
bool LiesWithinItself(const Feature& feature) {
  if (!feature.isCopy) return false;
  for (const Feature* above = feature.father; above; above = above->father) {
    if (above->Origin() == feature.Origin()) return true;
  }
  return false;
}

void AppendTree(Feature& holder, FeatureList& tree) {
  for (Feature* element : ShownElements(holder)) {
    tree.push_back(element);
    // A shared element that belongs to another father is listed, but not entered.
    if (element->father == &holder && !LiesWithinItself(*element)) AppendTree(*element, tree);
  }
}

bool StandsIn(const Feature& element, const Feature& holder, const Key& key) {
  return element.father == &holder && element.role == &key;
}

// The last condition prevents a cycle: a feature cannot own one that it lies below, nor itself.
bool MayOwn(const Feature& holder, const Feature& element) {
  return element.IsAlive() && !element.IsLeaving() && !element.isCopy &&
         StoreOf(element) == StoreOf(holder) && !IsOrLiesBelow(holder, &element);
}

// In an attribute that is unset or frozen the holder shows no copies, so an adopted one would not
// be seen.
bool IsAdoptable(const Feature& holder, const Key& key, const Feature& element) {
  return !(holder.StateOf(key) & (Slot::kUnset | Slot::kFrozen)) &&
         CouldBeCopyIn(holder, key, element);
}

/// Makes the element one of the holder's own, at this index among them; an index beyond the end is
/// the end.
void MakeOwn(Feature& holder, const Key& key, Feature& element, int index) {
  if (element.father && !StandsIn(element, holder, key)) TakeOut(element);
  const std::uint8_t state = holder.StateOf(key);
  // An instance's single value is marked unset before it gets an own element. Otherwise the
  // inherited element would show again as soon as the slot is empty.
  if (!key.isList && holder.IsInstance() && !(state & Slot::kUnset)) {
    WriteState(holder, key, state | Slot::kUnset);
  }
  PutIn(element, holder, key, index);
}

}  // namespace

int CountShown(Feature& holder, const Key& key, int flavor) {
  const Feature* const owner = SoleOwner(holder, key);
  // No level between the holder and the owner adds or removes elements, so the owner's count is
  // also the holder's.
  return owner ? CountOwn(*owner, key) : View(holder, key, flavor).Count();
}

Feature* ShownAt(Feature& holder, const Key& key, int index, int flavor) {
  const Feature* const owner = SoleOwner(holder, key);
  if (!owner) return View(holder, key, flavor).At(index);
  const ElementList* const own = owner->OwnElements(key);
  if (!own || index < 0 || index >= own->Size()) return nullptr;
  return ShownThroughChain(holder, key, own->At(index));
}

int IndexAmongShown(Feature& holder, const Key& key, const Feature& element, int flavor) {
  return View(holder, key, flavor).IndexOf(element);
}

FeatureList ShownElements(Feature& holder, const Key& key, int flavor) {
  const Feature* const owner = SoleOwner(holder, key);
  if (owner && CountOwn(*owner, key) == 0) return {};
  return View(holder, key, flavor).All();
}

void NoteNamesChanged() { ++namesAge; }

Feature* ShownByName(Feature& holder, const Key& key, const KIVUnicodeString& name, int flavor) {
  const Feature* const owner = SoleOwner(holder, key);
  // Only the holder's own list can use the noted names. Elements of a reference must first be
  // turned into the holder's copies.
  const ElementList* const own = owner == &holder ? holder.OwnElements(key) : nullptr;
  if (own && own->Size() > kShortList) {
    return KIVSessionState<LatestNames>().Find(holder, key, *own, name);
  }
  if (owner) {
    for (int index = 0; index < CountOwn(*owner, key); ++index) {
      Feature* const element = ShownThroughChain(holder, key, owner->OwnElements(key)->At(index));
      // Null for an element that is being removed.
      if (element && element->Name() == name) return element;
    }
    return nullptr;
  }
  for (Feature* element : ShownElements(holder, key, flavor)) {
    if (element->Name() == name) return element;
  }
  return nullptr;
}

FeatureList ShownElements(Feature& holder) {
  FeatureList shown;
  for (const Key* key : AttributesOf(holder)) {
    if (!key->Owns()) continue;
    const FeatureList elements = ShownElements(holder, *key);
    shown.insert(shown.end(), elements.begin(), elements.end());
  }
  return shown;
}

FeatureList ShownTree(Feature& holder) {
  FeatureList tree;
  AppendTree(holder, tree);
  return tree;
}

// Climbs from `inner` to the reference of `top`, then finds a copy for each step on the way back.
// For b below a below the reference, it finds the copy of a below `top`, then the copy of b below
// that. `inner` must lie at or below the reference, or the climb runs out of fathers.
Feature* CounterpartBelow(Feature& top, Feature& inner) {
  if (&inner == top.reference) return &top;
  Feature* const father = CounterpartBelow(top, *inner.father);
  if (!father) return nullptr;
  // An unchanged father means that the path went through a shared element, and what lies below
  // such an element is not copied either.
  return father == inner.father || inner.role->isShared ? &inner : CopyOf(*father, inner);
}

Feature* Counterpart(Feature& ancestor, Feature& inner) {
  if (IsOrLiesBelow(inner, &ancestor)) return &inner;
  Feature* const reference = ancestor.reference;
  Feature* const above =
      reference && StoreOf(*reference) ? Counterpart(*reference, inner) : nullptr;
  // The recursion has translated `inner` for the reference, and this adds one more level. A result
  // outside the reference, such as a shared element owned elsewhere, is passed on unchanged.
  return above && IsOrLiesBelow(*above, reference) ? CounterpartBelow(ancestor, *above) : above;
}

HRESULT SetElement(Feature& holder, const Key& key, Feature* element, int position) {
  const View view(holder, key, DEFAULT_PRIORITY);
  if (!key.isList) position = 1;
  // Positions count from 1, and 0 means the end. With 4 elements shown, 0 becomes 5, where nothing
  // is replaced, while 4 replaces the element at index 3. An attribute that is no list has only
  // position 1.
  if (position < 0 || position > view.Count() + 1) return E_FAIL;
  if (position == 0) position = view.Count() + 1;
  const Held replaced = view.At(position - 1);
  // The element stays held while the steps below take it out of its father or remove the one that
  // it replaces.
  const Held keep = element;
  if (element && replaced == element) return S_OK;
  // An instance gets no elements of its own in a shared attribute. The call still succeeds, and an
  // element without father that the holder could have owned is removed.
  if (key.isShared && holder.IsInstance()) {
    if (element && !element->father && MayOwn(holder, *element)) Remove(*element);
    return S_OK;
  }
  if (!element) {
    if (!key.isList) return Unset(holder, key);
    return replaced && Remove(*replaced) ? S_OK : E_FAIL;
  }
  if (element->isCopy && StandsIn(*element, holder, key) && !replaced) return S_OK;
  if (!MayOwn(holder, *element)) return E_FAIL;

  // An element made from one that the holder's reference owns becomes the holder's copy of it, not
  // an additional own element. When it would replace something, that must be made from the same
  // element.
  if (IsAdoptable(holder, key, *element) &&
      (!replaced || replaced->reference == element->reference)) {
    AdoptAsCopy(holder, key, *element);
    return S_OK;
  }
  // Here the element's own identity is passed as the origin, where AdoptAsCopy passes the origin
  // of the reference.
  if (!replaced && AwaitsNamesake(holder, key, *element)) {
    PutInAsCopy(*element, holder, key, element->id);
    return S_OK;
  }
  // With 3 inherited elements, position 5 gives own index 1. Replacing an inherited one gives a
  // negative number, so the successor becomes the first own element. This must be worked out
  // before Remove changes what the holder shows.
  int index = replaced ? std::max(position - 1 - view.InheritedCount(), 0) : INT32_MAX;
  if (replaced) {
    // The element leaves its old place first, which moves the later ones forward. In a list of own
    // elements a, b, c, putting a in the place of c lowers the index from 2 to 1, and the result
    // is b, a.
    if (StandsIn(*element, holder, key) && view.IndexOf(*element) < position - 1) --index;
    // The successor may lie below the one that it replaces, and must not go with it.
    if (IsOrLiesBelow(*element, replaced)) TakeOut(*element);
    // Remove can be refused, and it can also end the life of the element or the holder, so both
    // are checked before anything is put in.
    if (!Remove(*replaced) || !element->IsAlive() || !holder.IsAlive()) return E_FAIL;
  }
  MakeOwn(holder, key, *element, index);
  return S_OK;
}

HRESULT InsertElement(Feature& holder, const Key& key, Feature& element, int position) {
  const View view(holder, key, DEFAULT_PRIORITY);
  // Unlike SetElement, this takes only positions that are already filled, so it cannot append.
  if (!key.isList || position < 1 || position > view.Count()) return E_FAIL;
  if (view.IndexOf(element) == position - 1) return S_OK;
  // Inherited elements come before the own ones, so nothing can be inserted among them. With 3
  // inherited elements, position 4 is the first that is accepted.
  if (position <= view.InheritedCount() || !MayOwn(holder, element)) return E_FAIL;
  MakeOwn(holder, key, element, position - 1 - view.InheritedCount());
  return S_OK;
}

bool RemoveElements(const HeldList& elements) {
  bool areGone = true;
  // The result is gathered with &=, so a refusal does not keep the remaining elements from being
  // removed.
  for (auto each = elements.rbegin(); each != elements.rend(); ++each) areGone &= Remove(**each);
  return areGone;
}

bool CouldBeCopyIn(const Feature& holder, const Key& key, const Feature& feature) {
  const Feature* const element = feature.reference;
  return !key.isShared && holder.reference && element && element->IsAlive() &&
         StandsIn(*element, *holder.reference, key);
}

void AdoptAsCopy(Feature& holder, const Key& key, Feature& feature) {
  const Held keep(&feature);
  if (const Held former = ExistingCopy(holder, *feature.reference)) {
    if (former->isRemoved) SetRemoved(*former, false);
    TakeOut(*former);
    Remove(*former);
    Delete(*former);  // Even when its LifeCycleObject has refused: `feature` takes its place.
  }
  // Deleting the former copy can also have ended the feature, for example one that lay below it,
  // or the holder.
  if (!feature.IsAlive() || !holder.IsAlive()) return;
  if (feature.father && !StandsIn(feature, holder, key)) TakeOut(feature);
  // The copy takes over the origin of the element that it was made from, so copies along a chain
  // of references share one origin.
  PutInAsCopy(feature, holder, key, feature.reference->Origin());
}

Container* ApplicativeContainer(Store& store, const KIVUnicodeString& name) {
  KIVDocument* const document = store.owner.GetDocument();
  if (name.IsEmpty()) return nullptr;
  // An existing container is used again, so a second call with the same name makes no second one.
  if (const KIVIContainer_var known = KIVGetApplicativeContainer(document, name)) {
    return AsContainer(known);
  }
  const KIVIContainer_var made =
      KIVCreateApplicativeContainer(document, name.ConvertToChar(), "KIVFeatCont", name);
  // Only a component that offers KIVInit is initialized.
  if (const KIVInit_var init(made); init) init->Init(1);
  return AsContainer(made);
}

KIVUnicodeString NameOf(const Container& container) {
  const KIVIUserId_var identifier(container.component);
  // The name is empty when the component has no KIVIUserId.
  return identifier ? identifier->GetUserId() : KIVUnicodeString();
}

}  // namespace kiv_feature
