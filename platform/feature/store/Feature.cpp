/*
 * Keeps the block of slots behind a feature, works out which attributes are blank, and walks the
 * links between features. Adding or dropping a single slot moves the slots into a new block
 * through Reallocate, and SetType, MakeSlot and AddSlots also make cached blanks stale. The list
 * functions copy handles out of the live structures; copies and instances are sorted by the serial
 * that both constructors hand out. The rest computes time stamps, which depend on a latest
 * withdrawn stamp shared through World, and filters features by interface.
 */
#include "platform/feature/store/Store.h"

#include "platform/system/KIVMetaClass.h"
#include "platform/system/KIVTime.h"

namespace kiv_feature {
namespace {

static_assert(sizeof(Feature) <= 144, "a million of them are held in memory");

std::uint64_t lastSerial = 0;

void SortBySerial(HeldList& features) {
  if (features.size() < 2) return;  // Mostly.
  const auto isOlder = [](const Held& a, const Held& b) { return a->serial < b->serial; };
  // InstancesOf appends two lists in turn, so serials 3, 7 and then 5 can arrive here.
  if (!std::ranges::is_sorted(features, isOlder)) std::ranges::sort(features, isOlder);
}

auto AppendTo(HeldList& list) {
  return [&list](Feature& feature) { list.emplace_back(&feature); };
}

}  // namespace

bool Blanks::FindOut(const Feature& feature, const Key& key) {
  static std::uint64_t nextBit = 1;  // 0 when all are taken
  if (!feature.type->Declares(key)) return false;
  // Keys get the bits 1, 2, 4 and so on. Once the shift has pushed the last bit out, a new key
  // keeps 0: nothing is stored for it below, and Cover comes back here each time.
  if (!key.blankBit) key.blankBit = std::exchange(nextBit, nextBit << 1);

  // Cover stops only at a level that has instances, so the pointer is set.
  Blanks& known = feature.instances->blanks;
  if (std::exchange(known.m_age, s_age) != s_age) known.m_blank = known.m_other = 0;
  const Slot* const slot = feature.FindSlot(key);
  // Cover also answers false when it cannot tell, as for a reference that is not alive. That
  // counts as not blank until the next NoteChange.
  const bool isBlank = (!slot || slot->Size() == 0) &&
                       (feature.reference ? Cover(*feature.reference, key) : !key.defaultValue);
  (isBlank ? known.m_blank : known.m_other) |= key.blankBit;
  return isBlank;
}

Feature::Feature(const StartUp* type, Container* container)
    : type(type), serial(++lastSerial), container(container) {
  if (type) SetLateType(type->lateType);
}

// Type and role come from the element, but the container from the father. Origin of an element
// that is itself a copy is already the far end of the chain, so one step suffices.
Feature::Feature(Feature& father, Feature& element)
    : KIVBaseUnknown(element),
      type(element.type),
      reference(&element),
      serial(++lastSerial),
      isCopy(true),
      place(std::bit_cast<std::int64_t>(element.Origin())),
      container(father.container),
      father(&father),
      role(element.role) {}

Feature::~Feature() { DropSlots(); }

const KIVUnicodeString& Feature::Name() const {
  // A copy without a reference ends the walk too, and answers with the name it holds.
  const Feature* named = this;
  while (named->isCopy && !named->hasOwnName && named->reference) named = named->reference;
  return named->name;
}

void Feature::SetType(const StartUp& newType) {
  type = &newType;
  Blanks::NoteChange(*this);
  SetLateType(newType.lateType);
}

Slot& Feature::MakeSlot(const Key& key) {
  // Needed even if the slot exists, since the caller gets a reference through which it can write.
  Blanks::NoteChange(*this);
  if (Slot* const slot = FindSlot(key)) return *slot;
  Slot added(key);
  AddSlots({&added, 1});
  return Slots().back();
}

void Feature::AddSlots(std::span<Slot> added) {
  if (added.empty()) return;
  Blanks::NoteChange(*this);
  Reallocate(slotCount, added);
}

void Feature::DropSlotIfBlank(const Key& key) {
  Slot* slot = FindSlot(key);
  if (!slot || !slot->IsBlank()) return;
  // Swapping the blank slot to the end keeps the order of the others: A, blank, B, C becomes A, B,
  // C, blank, and Reallocate then keeps three.
  for (Slot* const last = &Slots().back(); slot != last; ++slot) slot->Swap(slot[1]);
  Reallocate(slotCount - 1);
}

void Feature::DropSlots() {
  // The members are cleared first, so whatever a slot's destructor runs finds a feature without
  // slots.
  const std::size_t count = std::exchange(slotCount, 0);
  Slot* const dropped = std::exchange(slots, nullptr);
  std::destroy_n(dropped, count);
  if (dropped) KIVSlabAllocator<Slot>().deallocate(dropped, count);
}

void Feature::Reallocate(std::size_t kept, std::span<Slot> added) {
  const std::size_t count = kept + added.size();
  // `slotCount` has 16 bits, so 65536 slots would be stored as 0.
  KIV_ASSERT(count <= kMostSlots);
  Slot* const moved = count > 0 ? KIVSlabAllocator<Slot>().allocate(count) : nullptr;
  std::uninitialized_move_n(slots, kept, moved);
  std::uninitialized_move(added.begin(), added.end(), moved + kept);
  // Only now, as the moves above read the old block. This also destroys the slots beyond `kept`.
  DropSlots();
  slots = moved;
  slotCount = std::uint16_t(count);
}

Rare& Feature::MakeRare() {
  if (!rare) rare = std::make_unique<Rare>();
  return *rare;
}

Instances& Feature::MakeFirstInstances() {
  instances = std::make_unique<Instances>();
  return *instances;
}

std::uint64_t LastSerial() { return lastSerial; }

bool IsOrLiesBelow(const Feature& feature, const Feature* ancestor) {
  // A null ancestor gives false, because the loop ends before it compares null.
  for (const Feature* above = &feature; above; above = above->father) {
    if (above == ancestor) return true;
  }
  return false;
}

bool IsOrDerivesFrom(const Feature& feature, const Feature* other) {
  for (const Feature* level = &feature; level; level = level->reference) {
    if (level == other) return true;
  }
  return false;
}

Feature& TopOfCopies(Feature& feature) {
  Feature* top = &feature;
  while (top->isCopy) top = top->father;
  return *top;
}

bool HasInstances(const Feature& feature) {
  const Instances* const instances = feature.instances.get();
  return instances && !(instances->alive.IsEmpty() && instances->others.IsEmpty());
}

bool ChainBreaksOff(const Feature& feature) {
  const Feature* end = &feature;
  for (; end->reference; end = end->reference) {
    // The first removed reference decides: the chain breaks off only if that one lies in another
    // store than the feature made from it.
    if (end->reference->fate != Life::Removed) continue;
    return StoreOf(*end->reference) != StoreOf(*end);  // A file keeps a link, which leads nowhere.
  }
  return end->IsStandIn() ? end->rare->standIn->link.document != nullptr : end->isCopy;
}

HeldList CopiesBelow(const Feature& father) {
  HeldList copies;
  father.copies.ForEach(AppendTo(copies));
  SortBySerial(copies);
  return copies;
}

HeldList InstancesOf(const Feature& reference) {
  HeldList instances;
  ForEachInstance(reference, AppendTo(instances));
  SortBySerial(instances);
  return instances;
}

HeldList OwnElementsOf(const Feature& father, const Key& key) {
  HeldList elements;
  if (const ElementList* const own = father.OwnElements(key)) own->ForEach(AppendTo(elements));
  return elements;
}

HeldList ChildrenOf(const Feature& father) {
  HeldList children;
  for (const Slot& slot : father.Slots()) {
    if (const ElementList* const own = slot.Elements()) own->ForEach(AppendTo(children));
  }
  if (children.empty()) return CopiesBelow(father);
  for (Held& copy : CopiesBelow(father)) children.push_back(std::move(copy));
  return children;
}

std::vector<Pointer*> PointersAt(const Feature& target) {
  std::vector<Pointer*> pointers;
  Pointer* const first = target.rare ? target.rare->firstPointer : nullptr;
  for (Pointer* pointer = first; pointer;) {
    pointers.push_back(pointer);
    // The last pointer leads back to the first, which ends the walk; a ring of one ends at once.
    pointer = pointer->next == first ? nullptr : pointer->next;
  }
  return pointers;
}

std::int32_t NextStamp(std::int32_t old) {
  const std::int32_t latest = Later(old, World::Get().latestStampTakenBack);
  const auto now = std::int32_t(KIVTime().GetTimeInSeconds());
  if (KIVSpecIsLater(now, latest)) return now;
  // The sum is unsigned because a signed one could overflow. After -1 comes 1, as 0 is skipped.
  const auto next = std::int32_t(std::uint32_t(latest) + 1);
  return next != 0 ? next : 1;
}

void NoteStampReplaced(std::int32_t stamp, std::int32_t by) {
  // If 1005 gives way to 1000, 1005 is noted, and NextStamp(1000) in second 1003 returns 1006.
  if (!KIVSpecIsLater(stamp, by)) return;
  std::int32_t& latest = World::Get().latestStampTakenBack;
  latest = Later(latest, stamp);
}

std::int32_t TimeStampOf(const Feature& feature) {
  std::int32_t stamp = feature.timeStamp;
  for (const Feature* level = &feature; level->isCopy && level->reference;) {
    level = level->reference;
    stamp = Later(stamp, level->timeStamp);
  }
  return stamp;
}

InterfaceFilter::InterfaceFilter(const char* name) {
  const std::string_view text = name ? name : "";
  m_acceptsAll = text.empty() || text == "KIVBaseUnknown" || text == "IUnknown";
  // Find is reached only with a name that is not null.
  m_interface = m_acceptsAll ? nullptr : KIVMetaClass::Find(name);
}

bool InterfaceFilter::AcceptsSomeOf(const KIVMetaClass& lateType) const {
  return m_acceptsAll || (m_interface && lateType.Answers(m_interface));
}

bool InterfaceFilter::AcceptsAllOf(const StartUp* type) const {
  return type && (m_acceptsAll || type->lateType->AlwaysAnswers(m_interface));
}

KIVListValKIVBaseUnknown_var* NewListOf(std::span<Feature* const> features,
                                        const InterfaceFilter& filter) {
  std::unique_ptr<KIVListValKIVBaseUnknown_var> list;
  // A type of which the filter accepts all features. Mostly the next feature is of that type, too.
  const StartUp* accepted = nullptr;
  for (Feature* feature : features) {
    if (!accepted || feature->type != accepted) {
      if (!filter.Accepts(*feature)) continue;
      accepted = filter.AcceptsAllOf(feature->type) ? feature->type : nullptr;
    }
    if (!list) list = std::make_unique<KIVListValKIVBaseUnknown_var>(int(features.size()));
    list->Append(feature);
  }
  // The caller owns the list.
  return list.release();
}

}  // namespace kiv_feature
