/*
 * Turns the stored features of a store into records for a save. The caller steps through them by
 * number with WriteFrom, which refills one record each time, then asks GetFault, and calls
 * MarkSaved when the save has succeeded. Writing does not stop at a fault; the first one is kept.
 * The checks mirror those of the reader, so that a file it would refuse is noticed while it is
 * being written.
 */
#include "platform/feature/KIVFeatureRecord.h"
#include "platform/feature/store/Links.h"
#include "platform/feature/store/RecordRules.h"

using namespace kiv_feature;

namespace {

KIVRecordAttribute Describe(const Key& key) { return {key.name, key.kind, key.isList}; }

std::uint8_t FlagsOf(const Feature& feature) {
  std::uint8_t flags = 0;
  if (feature.isCopy) flags |= KIVFeatureRecord::kCopy;
  if (feature.isCopy && feature.hasOwnName) flags |= KIVFeatureRecord::kOwnName;
  if (feature.isCopy && feature.isRemoved) flags |= KIVFeatureRecord::kRemoved;
  if (feature.mark == Mark::OutOfDate) flags |= KIVFeatureRecord::kOutOfDate;
  if (feature.mark == Mark::UpToDate) flags |= KIVFeatureRecord::kUpToDate;
  // A copy that is not alive and is not allowed to be is written as left over, even if its own
  // flag is not set.
  const bool waits = feature.isCopy && !feature.IsAlive() && LifeAllowed(feature) == Life::Absent;
  if (feature.isLeftOver || waits) flags |= KIVFeatureRecord::kLeftOver;
  return flags;
}

template <class T>
std::uint32_t Append(std::vector<T>& values, const Slot& slot) {
  // Values of one kind share a table, so a value is found by its start and count. If the table
  // holds 3 entries and the slot 2, this returns 3 and the table grows to 5.
  const auto first = std::uint32_t(values.size());
  const std::span<const T> added = slot.Plain<T>();
  values.insert(values.end(), added.begin(), added.end());
  return first;
}

// The two kinds of chains between the features of a file. `Above` goes up by one, ForEachBelow
// down.

struct ByFather {
  static const Feature* Above(const Feature& feature) { return feature.father; }
  static void ForEachBelow(const Feature& feature, const auto& visit) {
    ForEachChild(feature, visit);
  }
};

struct ByReference {
  static const Feature* Above(const Feature& feature) {
    // Copies have no link here because their reference is not written. Features that are not
    // stored or lie in another store do not count either, since no number in the file leads to
    // them.
    const Feature* const reference = feature.isCopy ? nullptr : feature.reference;
    const bool isHere = reference && reference->isStored && StoreOf(*reference) == StoreOf(feature);
    return isHere ? reference : nullptr;
  }
  static void ForEachBelow(const Feature& feature, const auto& visit) {
    ForEachInstance(feature, visit);
  }
};

/// Whether the chains down from this feature have at most `room` further stored features.
template <class Chain>
bool EndsWithin(const Feature& feature, int room) {
  bool ends = true;
  Chain::ForEachBelow(feature, [&](const Feature& below) {
    // The walk down may visit features whose link upwards is not part of this chain, for example
    // instances in another store. Comparing with Above leaves them out.
    if (!ends || !below.isStored || Chain::Above(below) != &feature) return;
    // With no room left, a single stored feature below is already too many.
    ends = room > 0 && EndsWithin<Chain>(below, room - 1);
  });
  return ends;
}

/// Whether the chain from the feature up, and each one down from it, is short enough for a file. A
/// save writes, and so checks, only features that have changed. Those below a changed one may lie
/// deeper than before, and are therefore checked along with it.
template <class Chain>
bool ChainFits(const Feature& feature) {
  // Counts the feature itself. If the way up gives 3, the chains below may add kLongestChain - 3
  // more.
  int length = 1;
  for (const Feature* above = Chain::Above(feature); above; above = Chain::Above(*above)) {
    // Also ends the walk when the chain is a ring.
    if (++length > kLongestChain) return false;
  }
  // A feature with nothing above it adds no depth to those below, so the way down need not be
  // walked.
  return length == 1 || !feature.isChanged || EndsWithin<Chain>(feature, kLongestChain - length);
}

bool HasSoundValues(const KIVFeatureRecord& record) {
  for (auto value = record.values.begin(); value != record.values.end(); ++value) {
    const auto isTwin = [&](const KIVRecordValue& other) {
      const KIVRecordAttribute &a = value->attribute, &b = other.attribute;
      return a.kind == b.kind && a.isList == b.isList && a.name == b.name;
    };
    // Comparing only with the values before this one finds each pair once. The reader refuses a
    // record that has the same attribute twice.
    if (!IsSound(*value) || std::any_of(record.values.begin(), value, isTwin)) return false;
  }
  return true;
}

const char* FaultOf(const Feature& feature, const KIVFeatureRecord& record) {
  if (!ChainFits<ByFather>(feature)) return "a chain of fathers is too long";
  if (!ChainFits<ByReference>(feature)) return "a chain of references is too long";
  // The father's number is written whether or not he is stored. Without his record the reader
  // would find no such number and refuse the whole file.
  if (feature.father && !feature.father->isStored) return "a father is not stored";
  return HasSoundFlags(record) && HasSoundValues(record) ? nullptr : "a feature makes no sense";
}

}  // namespace

// Resets every field, so nothing of the previous feature remains when a record is reused. The
// vectors keep their capacity, which spares allocations from one feature to the next.
void KIVFeatureRecord::Clear() {
  id = origin = {};
  container = nullptr;
  type = catalog = {};
  flags = 0;
  reference = {};
  father = 0;
  role = {};
  name = {};
  timeStamp = updateStamp = 0;
  values.clear();
  reals.clear();
  integers.clear();
  texts.clear();
  pointers.clear();
}

struct KIVRecordWriter::State {
  // Gives a number for a target in this store and a link for one outside. Both stay empty for no
  // target, for one here that is not stored, and for one whose link has no document.
  KIVRecordPointer PointerTo(const Feature* target) {
    if (!target) return {};
    if (StoreOf(*target) == &store) return {target->isStored ? target->id.number : 0, nullptr};
    // Each outside target gets its link once. Records hold the address of the map's entry, which
    // stays valid when the map grows, so they can be used as long as the writer exists.
    const auto [known, isNew] = links.try_emplace(target);
    if (isNew) known->second = LinkTo(store, *target);
    return {0, known->second.document ? &known->second : nullptr};
  }

  void WriteReference(const Feature& feature, KIVFeatureRecord& record) {
    if (!feature.reference) return;
    if (feature.reference->IsStartUp()) {
      record.flags |= KIVFeatureRecord::kFromStartUp;
      return;
    }
    record.reference = PointerTo(feature.reference);
    if (!record.reference.number && !record.reference.link) {
      record.flags |= KIVFeatureRecord::kReferenceLost;
    }
  }

  void WriteValue(const Slot& slot, KIVFeatureRecord& record) {
    const Key& key = *slot.key;
    KIVRecordValue value{Describe(key), slot.state, slot.stamp, 0, std::uint32_t(slot.Size())};
    if (key.HoldsTexts()) {
      value.first = Append(record.texts, slot);
    } else if (key.HoldsIntegers()) {
      value.first = Append(record.integers, slot);
    } else if (key.kind == tk_double) {
      value.first = Append(record.reals, slot);
    } else {
      value.first = std::uint32_t(record.pointers.size());
    }
    if (const PointerList* const pointers = slot.Pointers()) {
      // Each pointer gives an entry, even an empty one, so positions in a list survive and the
      // count from the slot stays right.
      pointers->ForEach([&](Pointer& each) { record.pointers.push_back(PointerTo(each.target)); });
    }
    if (const ElementList* const elements = slot.Elements()) {
      elements->ForEach([&](Feature& each) {
        if (each.isStored) record.pointers.push_back({each.id.number, nullptr});
      });
      // Elements that are not stored were skipped, so the count is taken again: of 4 elements with
      // one not stored, 3 are written.
      value.count = std::uint32_t(record.pointers.size()) - value.first;
    }
    record.values.push_back(value);
  }

  void Write(const Feature& feature, KIVFeatureRecord& record) {
    record.Clear();
    record.id = feature.id;
    record.container = feature.container->component;
    record.type = feature.type->name;
    record.catalog = feature.type->catalog;
    record.flags = FlagsOf(feature);
    record.father = feature.father ? feature.father->id.number : 0;
    record.timeStamp = feature.timeStamp;
    record.updateStamp = feature.updateStamp;
    // While its element is not loaded, a copy in a `kept` attribute is shown, and found by name.
    if (!feature.isCopy || feature.hasOwnName || feature.role->isKept) record.name = feature.Name();
    // A copy is described by its role and origin instead of a reference; the reader takes the role
    // from here because no list of the father names a copy.
    if (feature.isCopy) {
      record.role = Describe(*feature.role);
      record.origin = feature.Origin();
    } else {
      WriteReference(feature, record);
    }
    for (const Slot& slot : feature.Slots()) {
      // Blank slots are left out of the record.
      if (!slot.IsBlank()) WriteValue(slot, record);
    }
    // Later faults do not replace the first, and a fault does not keep the record from being
    // filled.
    if (!fault) fault = FaultOf(feature, record);
  }

  Store& store;
  MemberList::Hint hint;
  std::unordered_map<const Feature*, KIVFeatureLink> links;
  const char* fault = nullptr;
};

KIVRecordWriter::KIVRecordWriter(KIVFeatureStore& store)
    : m_state(new State{store.State(), {}, {}}) {}

KIVRecordWriter::~KIVRecordWriter() = default;

std::uint32_t KIVRecordWriter::GetNextNumber() const { return m_state->store.nextNumber; }

// Fills the record with the first stored feature from `number` on. To go through all, pass the
// number just written plus one. At the end it returns false and leaves the record alone.
bool KIVRecordWriter::WriteFrom(std::uint32_t number, KIVFeatureRecord& record) {
  const MemberList& members = m_state->store.members;
  const Feature* feature = members.From(number, m_state->hint);
  while (feature && !feature->isStored) {
    // The sum is made in 64 bits, because in 32 bits the largest number plus one would wrap to 0
    // and start the walk again.
    feature = members.From(feature->id.number + std::int64_t(1), m_state->hint);
  }
  if (feature) m_state->Write(*feature, record);
  return feature != nullptr;
}

// Faults are found while records are written, so the answer is complete only after the last
// WriteFrom. The limit on numbers is the one that the reader checks in Finish.
const char* KIVRecordWriter::GetFault() const {
  return GetNextNumber() > kHighestNumber ? "the numbers of features are used up" : m_state->fault;
}

std::vector<std::uint32_t> KIVRecordWriter::ListChanged() const {
  // Sorts a copy; the store's own list stays in place until MarkSaved takes it.
  std::vector<std::uint32_t> changed = m_state->store.changed;
  std::sort(changed.begin(), changed.end());
  return changed;
}

void KIVRecordWriter::MarkSaved() {
  Store& store = m_state->store;
  // Until the store keeps its changes, the list cannot be relied on to name all of them, so every
  // member is brought in line with the file.
  if (!store.keepsChanges) {
    store.members.ForEach([](Feature& feature) { feature.isInFile = feature.isStored; });
  }
  // The list is emptied before the loop, so a change noted during the loop goes into the new list
  // and is not lost.
  for (const std::uint32_t number : std::exchange(store.changed, {})) {
    // The handle keeps the feature in memory while it is buried. A number in the list may belong
    // to a feature that is gone, which is skipped.
    const Held feature(store.members.Find(number));
    if (!feature) continue;
    feature->isChanged = false;
    feature->isInFile = feature->isStored;
    if (feature->isBuried) Bury(*feature);
  }
  store.keepsChanges = true;
  ++store.lastingCount;
}
