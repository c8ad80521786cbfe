/*
 * Keeps track of which features take which others, or single attributes of them, as inputs, and
 * tells which are out of date. Staleness travels in two ways: MarkObserversOf pushes marks to
 * observers at once, while HasChangedInput compares stamps when asked. Each dependency stands in
 * two maps, the observer's `inputs` and the input's `observers`, which AddDependency and
 * RemoveDependency change together. World shares the suspects, a list of candidates that
 * KIVSpecListOutOfDate tests and thins out, and the count of whole-feature inputs, which lets the
 * searches end early.
 */
#include "platform/feature/store/Update.h"

#include <algorithm>

#include "platform/feature/KIVSpecUpdate.h"
#include "platform/feature/KIVSpecUpkeepScope.h"
#include "platform/feature/store/Values.h"
#include "platform/system/KIVCallbacks.h"

namespace kiv_feature {
namespace {

/// Marks the observers as out of date, through their own KIVISpecObject, since a late type may do
/// more in SetUpToDate.
void MarkAll(const std::vector<Feature*>& observers) {
  // SetUpToDate may run code of a late type, which can remove observers that are still to come. So
  // the loop runs over a list of its own and tests each one right before its turn.
  for (const Held& observer : HeldList(observers.begin(), observers.end())) {
    if (observer->IsAlive()) KIVISpecObject_var(observer)->SetUpToDate(0);
  }
}

/// Collects the observers of the input, of those of its instances for which `follows` is true, of
/// the instances of these, and so on.
template <class Follows>
void CollectObservers(const Feature& input, const Key* key, const Follows& follows,
                      std::vector<Feature*>& observers) {
  for (Feature* observer : ObserversOf(input, key)) observers.push_back(observer);
  if (!input.instances) return;
  // An instance that `follows` rejects cuts off its own instances too, since they read through it.
  input.instances->alive.ForEach([&](const Feature& instance) {
    if (follows(instance)) CollectObservers(instance, key, follows, observers);
  });
}

Mark MarkForUpToDate(const Feature& feature) {
  // With Mark::None the copy would take on its element's mark again, so clearing needs an explicit
  // UpToDate while the element is marked.
  const bool isElementMarked = feature.isCopy && feature.reference && IsMarked(*feature.reference);
  return isElementMarked ? Mark::UpToDate : Mark::None;
}

DependencyName NameOf(const Feature& other, const Key* key) {
  return {std::uint64_t(other.serial), key};
}

const KIVMetaClass* LateTypeOf(const Feature& feature) {
  return feature.type ? feature.type->lateType : nullptr;
}

int& CountOf(const Key* key) { return key ? key->observerCount : World::Get().featureInputCount; }

void DropInputs(Feature& feature) {
  // Starts from the first entry each time, because RemoveDependency takes that entry out of this
  // very map. The caller makes sure that `rare` exists.
  for (const Dependencies& inputs = feature.rare->inputs; !inputs.empty();) {
    RemoveDependency(feature, *inputs.begin()->second.feature, inputs.begin()->first.second);
  }
}

}  // namespace

bool IsMarked(const Feature& feature) {
  // The nearest mark decides: a copy with UpToDate stops the walk, even if its element is
  // OutOfDate.
  const Feature* level = &feature;
  while (level->mark == Mark::None && level->isCopy && level->reference) level = level->reference;
  return level->mark == Mark::OutOfDate;
}

std::int32_t UpdateStampOf(const Feature& feature) {
  std::int32_t latest = feature.updateStamp;
  // Unlike IsMarked, this walks the whole chain: a mark on the way hides no stamp. With stamps 3
  // on the copy and 8 on its element, the answer is 8.
  for (const Feature* level = &feature; level->isCopy && level->reference;) {
    level = level->reference;
    latest = Later(latest, level->updateStamp);
  }
  return latest;
}

bool HasChangedInput(const Feature& feature) {
  if (!feature.rare) return false;
  for (const auto& [name, input] : feature.rare->inputs) {
    // Attribute inputs have a key and are skipped: a write to the attribute marks their observers
    // directly, through MarkObserversOf.
    if (name.second || !input.feature->IsAlive()) continue;
    const std::int32_t stamp = UpdateStampOf(*input.feature);
    if (KIVSpecIsLater(stamp, input.seenStamp)) return true;
    // The stamp differs without being later, so it went back. If 7 was seen and an undo restored
    // 5, this counts only while the input is marked as well.
    if (stamp != input.seenStamp && IsMarked(*input.feature)) return true;
  }
  return false;
}

void Suspect(Feature& feature) {
  // Grouped by late type, so that KIVSpecListOutOfDate can pass over whole groups. A second call
  // for the same feature changes nothing.
  World::Get().suspects[LateTypeOf(feature)][feature.serial] = &feature;
}

bool ClearSuspicion(const Feature& feature) {
  auto& suspects = World::Get().suspects;
  const auto alike = suspects.find(LateTypeOf(feature));
  return alike != suspects.end() && alike->second.erase(feature.serial) > 0;
}

void NoteUpdateState(Feature& feature, bool hasNewStamp) {
  if (feature.mark == Mark::OutOfDate) Suspect(feature);
  if (!hasNewStamp || CountOf(nullptr) == 0) return;
  // Follows copies whatever their mark, since UpdateStampOf lets a new stamp through to them all.
  const auto follows = [](const Feature& each) { return each.isCopy; };
  std::vector<Feature*> observers;
  CollectObservers(feature, nullptr, follows, observers);
  for (Feature* observer : observers) Suspect(*observer);
}

void MarkOutOfDate(Feature& feature, bool isFoundAgain) {
  if (!feature.IsWritable() || IsMarked(feature)) return;
  // The mark is written before the observers hear of it. Should a circle of dependencies lead back
  // here, the test above then ends it.
  WriteUpdateState(feature, Mark::OutOfDate, feature.updateStamp, isFoundAgain);
  MarkObserversOf(feature);
}

void ClearMark(Feature& feature, bool isFoundAgain) {
  if (!feature.IsWritable() || !IsMarked(feature)) return;
  // Keeps the stamp, so that observers do not take this for a new update, as they do after
  // FinishUpdate.
  WriteUpdateState(feature, MarkForUpToDate(feature), feature.updateStamp, isFoundAgain);
}

void FinishUpdate(Feature& feature) {
  if (!feature.IsWritable()) return;
  // Counts on from the latest stamp in the chain. If the copy has 3 and its element 8, a successor
  // of 3 could stay hidden behind the 8, and observers would miss this update.
  WriteUpdateState(feature, MarkForUpToDate(feature), NextStamp(UpdateStampOf(feature)));
  (void)ClearSuspicion(feature);
  DispatchCallbacks(&feature, KIVSpecNewEvents::UpdateStampEvent());
}

void TakeUpdateState(const Feature& from, Feature& to) {
  if (from.IsInstance() || !to.IsWritable()) return;
  // A changed input has to become a mark here: AddDependency below records the inputs' present
  // stamps as seen, which would make the clone look up to date.
  const bool isOut = IsMarked(from) || HasChangedInput(from);
  WriteUpdateState(to, isOut ? Mark::OutOfDate : Mark::None, from.updateStamp);
  if (!from.rare) return;
  for (const auto& [name, input] : from.rare->inputs) {
    if (input.feature->IsAlive()) AddDependency(to, *input.feature, name.second);
  }
}

void MarkObserversOf(Feature& input) {
  if (CountOf(nullptr) == 0) return;
  // A copy with a mark of its own does not inherit this one, so neither its observers nor those of
  // its instances are affected.
  const auto follows = [](const Feature& each) { return each.isCopy && each.mark == Mark::None; };
  std::vector<Feature*> observers;
  CollectObservers(input, nullptr, follows, observers);
  MarkAll(observers);
}

void MarkObserversOf(Feature& holder, const Key& key) {
  const auto follows = [&key](const Feature& instance) {
    // An instance that has its own value, or has unset the attribute, does not read the written
    // one; Lookup stops at the same states.
    return !(instance.StateOf(key) & (Slot::kHasValue | Slot::kUnset));
  };
  std::vector<Feature*> observers;
  CollectObservers(holder, &key, follows, observers);
  MarkAll(observers);
}

void AddDependency(Feature& observer, Feature& input, const Key* key) {
  const Dependency dependency{&input, UpdateStampOf(input)};
  // An existing dependency stays as it is, including its `seenStamp`. To note the input's present
  // stamp, remove the dependency first and add it again.
  if (!observer.MakeRare().inputs.try_emplace(NameOf(input, key), dependency).second) return;
  Dependencies& observers = input.MakeRare().observers;
  // The map is sorted by serial, so a recently made observer tends to belong at the end. A wrong
  // hint costs time but does no harm.
  observers.emplace_hint(observers.end(), NameOf(observer, key), Dependency{&observer});
  ++CountOf(key);
}

void RemoveDependency(Feature& observer, Feature& input, const Key* key) {
  // Unlike `erase`, `extract` does not look for the neighbours, which among many inputs lie far
  // away in memory.
  if (!observer.rare || !observer.rare->inputs.extract(NameOf(input, key))) return;
  // The input has `rare`, since AddDependency made it along with the entry just found.
  input.rare->observers.extract(NameOf(observer, key));
  --CountOf(key);
}

void DropDependencies(Feature& feature) {
  DropInputs(feature);
  // Clears the other direction as well, so that no observer keeps an entry for this feature.
  for (const Dependencies& observers = feature.rare->observers; !observers.empty();) {
    RemoveDependency(*observers.begin()->second.feature, feature, observers.begin()->first.second);
  }
}

std::vector<Feature*> ObserversOf(const Feature& input, const Key* key) {
  std::vector<Feature*> observers;
  if (!input.rare) return observers;
  for (const auto& [name, observer] : input.rare->observers) {
    if (name.second == key) observers.push_back(observer.feature);
  }
  return observers;
}

}  // namespace kiv_feature

using namespace kiv_feature;

void KIVSpecMarkAsFound(KIVISpecObject* object, bool isUpToDate) {
  Feature* const feature = AsFeature(object);
  if (!feature) return;
  isUpToDate ? ClearMark(*feature, true) : MarkOutOfDate(*feature, true);
}

void KIVSpecMarkObservers(KIVISpecObject* input) {
  if (Feature* const feature = AsLiveFeature(input)) MarkObserversOf(*feature);
}

HRESULT KIVSpecAddINAttribute(KIVISpecObject* observer, KIVISpecObject* holder,
                              KIVISpecAttrKey* key, int) {
  Feature* const observing = AsLiveFeature(observer);
  Feature* const given = AsLiveFeature(holder);
  // The attribute may belong to the base of an extension. The dependency goes to that holder,
  // because a write looks for observers there.
  Feature* const input = given ? HolderOf(*given, AsKey(key)) : nullptr;
  if (!observing || !input || !observing->IsWritable()) return E_FAIL;
  AddDependency(*observing, *input, AsKey(key));
  return S_OK;
}

HRESULT KIVSpecRemoveINAttribute(KIVISpecObject* observer, KIVISpecObject* holder,
                                 KIVISpecAttrKey* key) {
  Feature* const observing = AsFeature(observer);
  Feature* const given = AsFeature(holder);
  if (!observing || !given || !key) return E_FAIL;
  Feature* const input = HolderOf(*given, AsKey(key));
  // HolderOf finds nothing once the feature is removed or has lost the attribute; the dependency
  // is then looked for at the given feature. A missing one still gives S_OK.
  RemoveDependency(*observing, input ? *input : *given, AsKey(key));
  return S_OK;
}

KIVListValKIVISpecObject_var KIVSpecListInputs(KIVISpecObject* observer) {
  KIVListValKIVISpecObject_var found;
  const Feature* const feature = AsLiveFeature(observer);
  if (!feature || !feature->rare) return found;
  for (const auto& [name, input] : feature->rare->inputs) {
    if (!name.second && input.feature->IsAlive()) found.Append(input.feature);
  }
  return found;
}

void KIVSpecRemoveAllINs(KIVISpecObject* object) {
  Feature* const observer = AsFeature(object);
  if (observer && observer->rare) DropInputs(*observer);
}

KIVListValKIVISpecObject_var KIVSpecListOutOfDate(const char* interfaceName) {
  const InterfaceFilter filter(interfaceName);
  std::vector<Feature*> outOfDate;
  for (auto& [lateType, suspects] : World::Get().suspects) {
    // Features without a late type share the null group, which cannot be judged as a whole;
    // Accepts decides on each of them below.
    if (lateType && !filter.AcceptsSomeOf(*lateType)) continue;
    for (auto entry = suspects.begin(); entry != suspects.end();) {
      Feature& feature = *entry->second;
      if (!feature.IsAlive()) {
        ++entry;  // stays in the list: an undo may bring the feature back, still out of date
      } else if (IsMarked(feature) || HasChangedInput(feature)) {
        // A feature that the filter rejects stays a suspect, for later calls with another
        // interface.
        if (filter.Accepts(feature)) outOfDate.push_back(&feature);
        ++entry;
      } else {
        entry = suspects.erase(entry);
      }
    }
  }
  // The walk went group by group; sorting by serial gives one order across the types.
  std::ranges::sort(outOfDate, {}, [](const Feature* each) { return each->serial; });
  KIVListValKIVISpecObject_var found;
  for (Feature* feature : outOfDate) found.Append(feature);
  return found;
}

int KIVSpecGetTimeStampWithoutSync(KIVISpecObject* object) {
  const Feature* const feature = AsLiveFeature(object);
  if (!feature) return 0;
  // A `timeStamp` of 0 means that none is stored, and TimeStampOf has to supply it.
  return feature->timeStamp != 0 ? feature->timeStamp : TimeStampOf(*feature);
}

HRESULT KIVSpecSetTimeStamp(KIVISpecObject* object, time_t stamp, int) {
  Feature* const feature = AsFeature(object);
  if (!feature || !feature->IsWritable()) return E_FAIL;
  WriteTimeStamp(*feature, std::int32_t(stamp));
  return S_OK;
}

std::uint64_t KIVSpecCountChanges(KIVISpecAttrKey* key) {
  return key ? AsKey(key)->changeCount : 0;
}

const char* KIVSpecNewEvents::UpdateStampEvent() { return "KIVSpecUpdateStamp"; }
