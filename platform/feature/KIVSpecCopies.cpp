#include "platform/feature/KIVSpecCopies.h"

#include "platform/feature/store/Elements.h"
#include "platform/feature/store/Life.h"
#include "platform/feature/store/Links.h"
#include "platform/feature/store/Values.h"

using namespace kiv_feature;

namespace {

Feature* CopyBelow(Feature& father, Feature& element, bool makes) {
  if (element.father == &father) return &element;
  Feature* const above = father.reference ? CopyBelow(*father.reference, element, makes) : nullptr;
  if (!above || above->role->isShared) return above;
  Feature* const copy = makes ? CopyOf(father, *above) : ExistingCopy(father, *above);
  return copy && copy->IsAlive() ? copy : nullptr;
}

Feature* CopyBelow(KIVISpecObject* fatherObject, KIVISpecObject* elementObject, bool makes) {
  Feature* const father = AsLiveFeature(fatherObject);
  Feature* const element = AsLiveFeature(elementObject);
  return father && element ? CopyBelow(*father, *element, makes) : nullptr;
}

/// Appends the father's own elements in one attribute or, without a key, in all.
void AppendOwnElements(const Feature& father, const Key* key,
                       KIVListValKIVISpecObject_var& elements) {
  for (const Slot& slot : father.Slots()) {
    const ElementList* const own = slot.key->IsPublic() ? slot.Elements() : nullptr;
    if (!own || (key && slot.key != key)) continue;
    own->ForEach([&](Feature& element) { elements.Append(&element); });
  }
}

/// Appends the copies in the order in which they were made.
void AppendInOrder(KIVSlabVector<Feature*>& copies, KIVListValKIVISpecObject_var& elements) {
  std::sort(copies.begin(), copies.end(), [](auto* a, auto* b) { return a->serial < b->serial; });
  for (Feature* const copy : copies) elements.Append(copy);
}

}  // namespace

KIVISpecObject_var KIVSpecCopies::GetCopy(KIVISpecObject* father, KIVISpecObject* element) {
  return CopyBelow(father, element, true);
}

KIVISpecObject_var KIVSpecCopies::FindCopy(KIVISpecObject* father, KIVISpecObject* element) {
  return CopyBelow(father, element, false);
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
  for (int flavor = IN_SESSION; last->IsInstance() && Reference(*last, flavor);) {
    last = last->reference;
  }
  for (const Feature* level = first; level && level != last; level = level->reference) {
    if (level->container == last->container && IsOrLiesBelow(*level, last)) return true;
  }
  return false;
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListExisting(KIVISpecObject* fatherObject) {
  KIVListValKIVISpecObject_var copies;
  const Feature* const father = AsLiveFeature(fatherObject);
  for (const Held& copy : father ? CopiesBelow(*father) : HeldList()) {
    if (copy->IsAlive()) copies.Append(copy);
  }
  return copies;
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListExisting(const KIVBaseUnknown* fatherObject,
                                                         KIVISpecAttrKey* key) {
  KIVSlabVector<Feature*> found;
  if (const Feature* const father = AsLiveFeature(fatherObject)) {
    father->copies.ForEach([&](Feature& copy) {
      if (copy.role == AsKey(key) && copy.IsAlive()) found.push_back(&copy);
    });
  }
  KIVListValKIVISpecObject_var copies;
  AppendInOrder(found, copies);
  return copies;
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListStored(const KIVBaseUnknown* fatherObject,
                                                       KIVISpecAttrKey* key) {
  KIVListValKIVISpecObject_var copies;
  const Feature* const father = AsLiveFeature(fatherObject);
  if (!father || father->anchors == 0) return copies;
  father->copies.ForEach([&](Feature& copy) {
    if (copy.isStored && copy.role == AsKey(key) && copy.IsAlive()) copies.Append(&copy);
  });
  return copies;
}

void KIVSpecCopies::Note(KIVISpecObject* copy) {
  if (Feature* const feature = AsFeature(copy)) NoteTelling(*feature);
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListTelling(const KIVBaseUnknown* fatherObject,
                                                        KIVISpecAttrKey* key) {
  const Feature* const father = AsLiveFeature(fatherObject);
  KIVListValKIVISpecObject_var elements;
  if (!father) return elements;
  AppendOwnElements(*father, AsKey(key), elements);
  KIVSlabVector<Feature*> telling;
  father->copies.ForEach([&](Feature& copy) {
    const bool isWanted = key ? copy.role == AsKey(key) : copy.role->IsPublic();
    if ((copy.isStored || copy.isNoted) && isWanted && copy.IsAlive()) telling.push_back(&copy);
  });
  AppendInOrder(telling, elements);
  return elements;
}

void KIVSpecCopies::ResetUnseen(KIVISpecObject* ancestorObject, KIVISpecAttrKey* list,
                                KIVISpecAttrKey* key) {
  Feature* const ancestor = AsLiveFeature(ancestorObject);
  HeldList open = ancestor ? ChildrenOf(*ancestor) : HeldList();
  std::erase_if(open, [&](const Held& copy) { return copy->role != AsKey(list); });
  for (std::size_t next = 0; next < open.size(); ++next) {
    Feature& copy = *open[next];
    const bool isUnseen = copy.life == Life::Dormant || copy.life == Life::Absent;
    if (isUnseen && OwnValue(copy, *AsKey(key))) WriteSlot(copy, NewSlot(copy, *AsKey(key), 0));
    for (Held& below : CopiesBelow(copy)) open.push_back(std::move(below));
  }
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListPresent(const KIVBaseUnknown* fatherObject,
                                                        KIVISpecAttrKey* key) {
  KIVListValKIVISpecObject_var elements;
  const Feature* const father = AsLiveFeature(fatherObject);
  if (!father) return elements;
  AppendOwnElements(*father, AsKey(key), elements);
  if (key) {
    elements.Append(ListExisting(fatherObject, key));
  } else {
    for (const Held& copy : CopiesBelow(*father)) {
      if (copy->IsAlive() && copy->role->IsPublic()) elements.Append(copy);
    }
  }
  return elements;
}

KIVListValKIVISpecObject_var KIVSpecCopies::ListPresentTree(const KIVBaseUnknown* father) {
  KIVListValKIVISpecObject_var tree = ListPresent(father);
  for (int i = 1; i <= tree.Size(); ++i) tree.Append(ListPresent(tree[i]));
  return tree;
}
