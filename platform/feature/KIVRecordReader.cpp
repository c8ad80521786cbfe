/*
 * Rebuilds the features of a store from records, one Add for each record and then a single Finish.
 * Records name each other by number and may point forward, so Add keeps the numbers in side lists
 * and Finish resolves them once every feature exists. Finish first checks all numbers, chains and
 * owners, then joins the features, and last reattaches copies and thaws frozen values. The first
 * refusal is final: later calls of Add and Finish return false.
 */
#include <array>

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVFeatureRecord.h"
#include "platform/feature/store/Links.h"
#include "platform/feature/store/Plugging.h"
#include "platform/feature/store/Reattaching.h"
#include "platform/feature/store/RecordRules.h"
#include "platform/feature/store/Update.h"
#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/KIVSlabDeque.h"

using namespace kiv_feature;

namespace {

using Record = KIVFeatureRecord;

// Stands for "no such index", both for a number that is not found and for the end of a chain.
constexpr std::int32_t kNone = -1;

template <class T>
std::optional<std::span<const T>> RangeOf(const std::vector<T>& all, const KIVRecordValue& value) {
  if (value.count == 0) return std::span<const T>();
  // Subtracting after the first test cannot wrap, whereas `first + count` might. With 10 entries,
  // first 8 and count 3, the test is 3 > 2 and the value is refused.
  if (value.first > all.size() || value.count > all.size() - value.first) return std::nullopt;
  return std::span(all).subspan(value.first, value.count);
}

template <class T>
bool Fill(Slot& slot, const std::vector<T>& all, const KIVRecordValue& value) {
  const auto range = RangeOf(all, value);
  if (range) slot.Fill(*range);
  return range.has_value();
}

/// Whether the chain of fathers, or of references, that begins at each feature ends within
/// kLongestChain features. `next` gives for each feature the index of its father or reference, or
/// kNone.
bool ChainsEnd(const KIVSlabVector<std::int32_t>& next) {
  // A length of 0 means not measured yet. Each feature is measured once, so the work grows with
  // the number of features and not with the depth of the chains.
  KIVSlabVector<std::int16_t> lengths(next.size());
  std::vector<std::int32_t> path;
  for (std::size_t start = 0; start < next.size(); ++start) {
    auto at = std::int32_t(start);
    for (; at != kNone && lengths[at] == 0; at = next[at]) {
      // Lengths are set only after a walk has ended, so a ring never meets a measured feature. It
      // fills `path` up to the limit and is refused here.
      if (path.size() == kLongestChain) return false;
      path.push_back(at);
    }
    // Unwinds from the far end and leaves `path` empty for the next start. For the chain 0, 1, 2
    // the walk ends at kNone, so 2 gets length 1, 1 gets 2 and 0 gets 3.
    for (int length = at == kNone ? 0 : lengths[at]; !path.empty(); path.pop_back()) {
      if (++length > kLongestChain) return false;
      lengths[path.back()] = std::int16_t(length);
    }
  }
  return true;
}

}  // namespace

// Add only makes the features, and notes in `Ties` who is father and reference of whom. Finish ties
// them together when all of that is checked. So a store whose file was refused can be closed like
// any other.
struct KIVRecordReader::State {
  // What is known of one feature until Finish. `father` and `reference` are numbers of records,
  // and 0 means none.
  struct Ties {
    Feature* feature;
    std::uint32_t father;
    std::uint32_t reference;
    const Key* role;   // Null until Finish finds the feature in a list of its father.
    Feature* outside;  // The start-up or stand-in that the feature is made from.
  };
  // An entry of an owning attribute: `holder` is an index into `ties`, while `number` is the
  // number of the owned feature, which may not have been read yet.
  struct Element {
    std::int32_t holder;
    std::uint32_t number;
    const Key* role;
  };

  explicit State(Store& store) : store(store) {}

  std::int32_t IndexOf(std::uint32_t number) const {
    // Without gaps, number n lies at index n - 1, which saves the search. With the numbers 1, 2,
    // 4, the 2 is found here, while 4 exceeds the size of 3 and is found by the search at index 2.
    // A number of 0 gives kNone.
    if (number > 0 && number <= numbers.size() && numbers[number - 1] == number) return number - 1;
    const auto found = std::lower_bound(numbers.begin(), numbers.end(), number);
    return found != numbers.end() && *found == number ? std::int32_t(found - numbers.begin())
                                                      : kNone;
  }

  // Looks among the last eight types found before it asks the catalogs. A missing start-up is
  // remembered in the same way.
  const StartUp& TypeOf(const Record& record) {
    const auto isIt = [&](const StartUp* type) {
      return type && type->name == record.type && type->catalog == record.catalog;
    };
    if (const auto known = std::find_if(recentTypes.begin(), recentTypes.end(), isIt);
        known != recentTypes.end()) {
      return **known;
    }
    const StartUp* const type = FindStartUp(record.type, record.catalog);
    // Drops the oldest entry and frees the front for the new one. A hit does not change the order.
    std::shift_right(recentTypes.begin(), recentTypes.end(), 1);
    return *(recentTypes[0] = type ? type : &MissingStartUp(record.type, record.catalog));
  }

  Feature& StandInOf(const KIVFeatureLink& link) {
    Feature*& standIn = standIns[&link];
    if (!standIn) standIn = &StandInFor(store, link);
    return *standIn;
  }

  // Null means that the feature has no reference or that it lies in this file, in which case Tie
  // finds it by its number.
  Feature* OutsideReferenceOf(const Record& record, const StartUp& type) {
    if (record.flags & Record::kFromStartUp) return type.feature;
    if (record.flags & Record::kReferenceLost) return &DeletedStandIn();
    return record.reference.link ? &StandInOf(*record.reference.link) : nullptr;
  }

  bool ReadPointers(Feature& feature, Slot& slot, std::span<const KIVRecordPointer> entries) {
    for (const KIVRecordPointer& entry : entries) {
      // An entry leads into this file by number or out of it by link, not both, and an owned
      // feature cannot lie in another document.
      if (entry.link && (entry.number || slot.key->Owns())) return false;
      if (slot.key->Owns()) {
        // The holder is the last entry of `ties`, because Add appends that entry before it reads
        // the values.
        elements.push_back({std::int32_t(ties.size() - 1), entry.number, slot.key});
        continue;
      }
      auto* const pointer =
          new Pointer(&feature, slot.key, entry.link ? &StandInOf(*entry.link) : nullptr);
      pointer->isInUse = true;
      // An entry with neither number nor link also gets a pointer, without a target, so that the
      // entries after it keep their positions.
      slot.MakePointers().InsertAt(slot.Size(), *pointer);
      // The target may come in a later record, so Tie aims the pointer.
      if (entry.number) pointers.emplace_back(pointer, entry.number);
    }
    return true;
  }

  bool ReadValue(Feature& feature, const Record& record, const KIVRecordValue& value) {
    if (!IsSound(value)) return false;
    const KIVRecordAttribute& attribute = value.attribute;
    const Key& key = feature.type->KeyFor(attribute.name, attribute.kind, attribute.isList);
    Slot& slot = slots.emplace_back(key);
    slot.state = value.state;
    slot.stamp = value.stamp;
    keys.push_back(&key);
    // Leaves a mark by which Settle finds the features that have frozen values.
    if (slot.state & Slot::kFrozen) feature.MakeRare().thawsWhenBound = true;
    if (key.HoldsTexts()) return Fill(slot, record.texts, value);
    if (key.HoldsIntegers()) return Fill(slot, record.integers, value);
    if (key.kind == tk_double) return Fill(slot, record.reals, value);
    const auto entries = RangeOf(record.pointers, value);
    return entries && ReadPointers(feature, slot, *entries);
  }

  bool ReadValues(Feature& feature, const Record& record) {
    if (record.values.size() > Feature::kMostSlots) return false;
    // Both vectors are reused from record to record to spare allocations.
    slots.clear();
    keys.clear();
    bool isSound = true;
    for (const KIVRecordValue& value : record.values) {
      isSound = isSound && ReadValue(feature, record, value);
    }
    // The slots go to the feature even after a fault, because pointers made so far refer to it and
    // the store must still close normally.
    feature.AddSlots(slots);
    std::sort(keys.begin(), keys.end());
    // Sorting brings equal keys together, so a record that gives the same attribute twice is
    // refused.
    return isSound && std::adjacent_find(keys.begin(), keys.end()) == keys.end();
  }

  bool Add(const Record& record) {
    Container* const container = AsContainer(record.container);
    const std::uint32_t number = record.id.number;
    if (!container || &container->store != &store || !HasSoundFlags(record)) return false;
    // Numbers must rise strictly, which the binary search in IndexOf relies on. After 7, both 7
    // and 5 are refused and 8 is taken; the first number must be above 0.
    if (number <= (numbers.empty() ? 0 : numbers.back()) || number >= kHighestNumber) return false;

    KIVMemoryReserve::Require();
    const StartUp& type = TypeOf(record);
    Feature& feature = *new Feature(&type, container);
    feature.id = record.id;
    feature.isInFile = true;
    feature.name = record.name;
    feature.timeStamp = record.timeStamp;
    feature.updateStamp = record.updateStamp;
    feature.hasOwnName = record.flags & Record::kOwnName;
    feature.isLeftOver = record.flags & Record::kLeftOver;
    if (record.flags & Record::kUpToDate) feature.mark = Mark::UpToDate;
    if (record.flags & Record::kOutOfDate) feature.mark = Mark::OutOfDate;
    NoteUpdateState(feature, false);
    Enlist(feature);
    // `numbers` and `ties` grow together, so an index from IndexOf fits both.
    numbers.push_back(number);
    ties.push_back({&feature, record.father, record.reference.number, nullptr,
                    OutsideReferenceOf(record, type)});
    if (record.flags & Record::kCopy) {
      feature.isCopy = true;
      feature.SetOrigin(record.origin);
      // The father may not have been read, so the role is a loose key for now. Tie replaces it
      // with the key of the father's type.
      ties.back().role = &LooseKey(record.role.name, tk_specobject, record.role.isList);
      if (record.flags & Record::kRemoved) removed.push_back(&feature);
    }
    return ReadValues(feature, record);
  }

  // `link` selects which number of the ties is followed, father or reference. A number of 0 ends a
  // chain, and one that no record has refuses the file.
  bool CheckChains(std::uint32_t Ties::*link) const {
    KIVSlabVector<std::int32_t> next(ties.size(), kNone);
    for (std::size_t i = 0; i < ties.size(); ++i) {
      if (ties[i].*link && (next[i] = IndexOf(ties[i].*link)) == kNone) return false;
    }
    return ChainsEnd(next);
  }

  bool CheckOwners() {
    for (const Element& element : elements) {
      const std::int32_t index = IndexOf(element.number);
      // A role that is set already means that the feature is listed twice or is a copy, which no
      // list may hold.
      if (index == kNone || ties[index].role) return false;
      // Both sides must agree: if 3 lists 5 as its element, the record of 5 must name 3 as its
      // father.
      if (ties[index].father != numbers[element.holder]) return false;
      ties[index].role = element.role;
    }
    // The other direction: a feature that names a father must have been found in one of its lists,
    // unless it is a copy.
    return std::all_of(ties.begin(), ties.end(), [](const Ties& t) { return !t.father || t.role; });
  }

  // Runs before Tie changes anything, so that Tie can look up numbers without testing them.
  // `nextNumber` must lie above the last number in use.
  bool Check(std::uint32_t nextNumber) {
    const auto exists = [this](const auto& pointer) { return IndexOf(pointer.second) != kNone; };
    return nextNumber > (numbers.empty() ? 0 : numbers.back()) && nextNumber <= kHighestNumber &&
           std::all_of(pointers.begin(), pointers.end(), exists) && CheckChains(&Ties::father) &&
           CheckChains(&Ties::reference) && CheckOwners();
  }

  // Only for numbers that Check has found, since kNone would be used as an index.
  Feature& Numbered(std::uint32_t number) const { return *ties[IndexOf(number)].feature; }

  void Tie() {
    for (Feature* copy : removed) copy->isRemoved = true;
    for (const auto& [pointer, number] : pointers) pointer->Aim(&Numbered(number));
    for (const Element& element : elements) {
      JoinFather(Numbered(element.number), *ties[element.holder].feature, *element.role, INT32_MAX);
    }
    for (const Ties& each : ties) {
      SetReference(*each.feature, each.reference ? &Numbered(each.reference) : each.outside);
      if (!each.feature->isCopy) continue;
      Feature& father = Numbered(each.father);
      const Key& role = father.type->KeyFor(each.role->name, tk_specobject, each.role->isList);
      JoinFather(*each.feature, father, role, 0);
    }
    // Waits until all fathers, references and pointers are in place, because the state of a
    // feature can depend on them.
    for (const Ties& each : ties) Restate(*each.feature);
  }

  /// Attaches the copies to their elements. AwaitElement notes the copies whose element is missing.
  void Settle() {
    store.keepsChanges = true;
    HeldList frozen;
    KIVSlabDeque<Held> tops;
    for (const Ties& each : ties) {
      Feature& feature = *each.feature;
      // Add took each feature as present in the file. One that turns out not to be stored is
      // noted, so that the next save can take account of it.
      if (!feature.isStored) NoteChanged(feature);
      if (!feature.isCopy && !feature.copies.IsEmpty()) tops.emplace_back(&feature);
      if (feature.rare && feature.rare->thawsWhenBound) frozen.emplace_back(&feature);
    }
    // Reattaching waits for the end of the loop above, and the handles keep the features in memory
    // meanwhile.
    for (const Held& top : tops) Reattach(*top);
    for (const Held& feature : frozen) {
      // Reattach may have ended the life of a feature in this list, and such a feature is not
      // entered as unsettled.
      if (feature->life != Life::Gone) World::Get().unsettled[feature->serial] = feature;
      ThawIfLoadedFrozen(*feature);
    }
  }

  Store& store;
  KIVSlabDeque<std::uint32_t> numbers;
  KIVSlabDeque<Ties> ties;
  KIVSlabDeque<Element> elements;
  // Pointers that wait for Tie, each with the number of its target.
  KIVSlabDeque<std::pair<Pointer*, std::uint32_t>> pointers;
  std::vector<Feature*> removed;
  std::unordered_map<const KIVFeatureLink*, Feature*> standIns;
  std::array<const StartUp*, 8> recentTypes{};
  std::vector<Slot> slots;       // The values of the record that Add is reading.
  std::vector<const Key*> keys;  // The keys of that record's values.
  bool isRefused = false;
};

KIVRecordReader::KIVRecordReader(KIVFeatureStore& store)
    : m_state(std::make_unique<State>(store.State())) {}

KIVRecordReader::~KIVRecordReader() = default;

bool KIVRecordReader::Add(const KIVFeatureRecord& record) {
  // After a refusal the record is not even looked at, so no more features are made.
  m_state->isRefused = m_state->isRefused || !m_state->Add(record);
  return !m_state->isRefused;
}

bool KIVRecordReader::Finish(std::uint32_t nextNumber) {
  // The exchange lets Finish run once; a second call, or an Add after it, returns false.
  if (std::exchange(m_state->isRefused, true) || !m_state->Check(nextNumber)) return false;
  m_state->store.nextNumber = nextNumber;
  m_state->Tie();
  m_state->Settle();
  return true;
}
