/*
 * Finds, makes, lists and marks the copies that stand in an instance for the elements of its
 * reference. Handles are first turned into features; one without a usable feature ends in an empty
 * answer or no action. GetCopy may make copies, level by level along the references, while the
 * lists show what already exists. The sorted lists go through AppendCopies, and ListElements puts
 * the father's own elements before its result.
 */
#include "platform/feature/KIVSpecCopies.h"

#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Life.h"
#include "platform/feature/store/Links.h"
#include "platform/feature/store/Values.h"

using namespace kiv_feature;

namespace {

// Climbs the references until it meets the element's own father, then makes or finds one copy per
// level on the way back. Take C made from B, B made from A, and an element e of A: A returns e, B
// gets a copy of e, and C a copy of that copy. Null when the chain never meets the element's
// father.
Feature* CopyBelow(Feature& father, Feature& element) {
  if (element.father == &father) return &element;
  Feature* const above = father.reference ? CopyBelow(*father.reference, element) : nullptr;
  // An element in a shared attribute is handed down as it is, so the instance gets the very
  // feature of its reference.
  return above && !above->role->isShared ? CopyOf(father, *above) : above;
}

/// Appends the live copies for which `isWanted` answers true, in the order of their making.
template <class Wanted>
void AppendCopies(const Feature& father, KIVListValKIVISpecObject_var& elements,
                  const Wanted& isWanted) {
  KIVSlabVector<Feature*> copies;
  father.copies.ForEach([&](Feature& copy) {
    if (isWanted(copy) && copy.IsAlive()) copies.push_back(&copy);
  });
  // The order of ForEach is not relied on: the serial is lower for a copy made earlier, so sorting
  // by it settles the order.
  std::ranges::sort(copies, {}, [](const Feature* copy) { return copy->serial; });
  for (Feature* const copy : copies) elements.Append(copy);
}

/// Lists the father's own elements, then the live copies for which `isWanted` answers true. With a
/// key, only those in that attribute; without one, those in all public attributes.
template <class Wanted>
KIVListValKIVISpecObject_var ListElements(const KIVBaseUnknown* fatherObject, const Key* key,
                                          const Wanted& isWanted) {
  KIVListValKIVISpecObject_var elements;
  const Feature* const father = AsLiveFeature(fatherObject);
  if (!father) return elements;
  for (const Slot& slot : father->Slots()) {
    const ElementList* const own = slot.key->IsPublic() ? slot.Elements() : nullptr;
    if (!own || (key && slot.key != key)) continue;
    own->ForEach([&](Feature& element) { elements.Append(&element); });
  }
  AppendCopies(*father, elements, [&](const Feature& copy) {
    return isWanted(copy) && (key ? copy.role == key : copy.role->IsPublic());
  });
  return elements;
}

}  // namespace

KIVISpecObject_var KIVSpecCopies::GetCopy(KIVISpecObject* fatherObject,
                                          KIVISpecObject* elementObject) {
  Feature* const father = AsLiveFeature(fatherObject);
  Feature* const element = AsLiveFeature(elementObject);
  return father && element ? CopyBelow(*father, *element) : nullptr;
}

KIVISpecObject_var KIVSpecCopies::GetCounterpart(KIVISpecObject* ancestor, KIVISpecObject* inner) {
  Feature* const above = AsLiveFeature(ancestor);
  Feature* const below = AsLiveFeature(inner);
  return above && below ? Counterpart(*above, *below) : nullptr;
}

bool KIVSpecCopies::IsCopy(KIVISpecObject* object) {
  const Feature* const feature = AsFeature(object);
  return feature && feature->isCopy;
}

bool KIVSpecCopies::LiesInItsReference(KIVISpecObject* instance) {
  Feature* const first = AsLiveFeature(instance);
  if (!first) return false;
  Feature* last = first;
  // Stops at the first feature that is no instance or whose reference cannot be had within the
  // session, so the answer covers the loaded part of the chain.
  for (int flavor = IN_SESSION; last->IsInstance() && Reference(*last, flavor);) {
    last = last->reference;
  }
  // The last feature is left out, as it would pass the test below at once. For i made from c, and
  // c from p, the levels tested against p are i and c.
  for (const Feature* level = first; level && level != last; level = level->reference) {
    if (level->container == last->container && IsOrLiesBelow(*level, last)) return true;
  }
  return false;
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListExisting(KIVISpecObject* fatherObject) {
  KIVListValKIVISpecObject_var copies;
  const Feature* const father = AsLiveFeature(fatherObject);
  if (father) AppendCopies(*father, copies, [](const Feature&) { return true; });
  return copies;
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListExisting(const KIVBaseUnknown* fatherObject,
                                                         KIVISpecAttrKey* key) {
  KIVListValKIVISpecObject_var copies;
  if (const Feature* const father = AsLiveFeature(fatherObject)) {
    AppendCopies(*father, copies, [&](const Feature& copy) { return copy.role == AsKey(key); });
  }
  return copies;
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListStored(const KIVBaseUnknown* fatherObject,
                                                       KIVISpecAttrKey* key) {
  KIVListValKIVISpecObject_var copies;
  const Feature* const father = AsLiveFeature(fatherObject);
  // Relies on anchors being nonzero whenever a copy here is stored; a stored copy that was not
  // counted would be missed. In return, a father with none is answered without a walk over its
  // copies.
  if (!father || father->anchors == 0) return copies;
  father->copies.ForEach([&](Feature& copy) {
    if (copy.isStored && copy.role == AsKey(key) && copy.IsAlive()) copies.Append(&copy);
  });
  return copies;
}

void KIVSpecCopies::Note(KIVISpecObject* copy) {
  if (Feature* const feature = AsFeature(copy)) NoteTelling(*feature);
}

void KIVSpecCopies::SingleOut(KIVISpecObject* copy) {
  if (Feature* const feature = AsFeature(copy)) kiv_feature::SingleOut(*feature);
}

void KIVSpecCopies::KeepSingledOut(KIVISpecObject* object,
                                   const std::function<bool(const KIVBaseUnknown_var&)>& isNeeded) {
  if (Feature* const feature = AsFeature(object)) {
    (void)kiv_feature::KeepSingledOut(*feature, [&](Feature& copy) { return isNeeded(&copy); });
  }
}

bool KIVSpecCopies::IsSingledOut(const KIVBaseUnknown* copy) {
  const Feature* const feature = AsFeature(copy);
  return feature && feature->isSingledOut;
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListTelling(const KIVBaseUnknown* fatherObject,
                                                        KIVISpecAttrKey* key) {
  return ListElements(fatherObject, AsKey(key),
                      [](const Feature& copy) { return copy.isStored || copy.isNoted; });
}

void KIVSpecCopies::ResetUnseen(KIVISpecObject* ancestorObject, KIVISpecAttrKey* list,
                                KIVISpecAttrKey* key) {
  Feature* const ancestor = AsLiveFeature(ancestorObject);
  HeldList open = ancestor ? ChildrenOf(*ancestor) : HeldList();
  std::erase_if(open, [&](const Held& copy) { return copy->role != AsKey(list); });
  // The list grows while it is walked, so the loop goes by index and reads the size anew;
  // push_back may move the entries and would invalidate an iterator.
  for (std::size_t next = 0; next < open.size(); ++next) {
    Feature& copy = *open[next];
    const bool isUnseen = copy.life == Life::Dormant || copy.life == Life::Absent;
    if (isUnseen && OwnValue(copy, *AsKey(key))) WriteSlot(copy, NewSlot(copy, *AsKey(key), 0));
    // Done for seen copies as well, since an unseen one may lie deeper.
    for (Held& below : CopiesBelow(copy)) open.push_back(std::move(below));
  }
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListPresent(const KIVBaseUnknown* fatherObject,
                                                        KIVISpecAttrKey* key) {
  return ListElements(fatherObject, AsKey(key), [](const Feature&) { return true; });
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListPresentTree(const KIVBaseUnknown* father) {
  KIVListValKIVISpecObject_var tree = ListPresent(father);
  // Walks a list that grows: with a and b below the father and c below a, the first turn leaves a,
  // b, c. It ends because ListPresent makes no copies; making them could go on without end for an
  // instance that lies in its reference.
  for (int i = 1; i <= tree.Size(); ++i) tree.Append(ListPresent(tree[i]));
  return tree;
}
