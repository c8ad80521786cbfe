/*
 * Keeps objects in slots in the order of their addition and translates between slots and
 * positions, which count only slots in use. A map leads to the last slot of each object, and the
 * slots of one object are chained backwards from there. Removal empties slots without moving the
 * others, until compaction appends the remaining entries to a fresh list.
 */
#include "product/pointing/PrdPointingList.h"

#include <bit>

// The slots form a binary indexed tree. Counted from 1, slot n stores how many of the LowestBit(n)
// slots up to n are in use.

namespace {

int LowestBit(int n) { return n & -n; }

}  // namespace

void PrdPointingList::Append(const KIVBaseUnknown* object, int number) {
  const int slot = static_cast<int>(m_slots.size());
  // The new node covers itself and the used slots after the prefix that is subtracted: for the
  // sixth slot, the fifth and sixth.
  const int count = 1 + m_size - CountInFirst(slot + 1 - LowestBit(slot + 1));
  int& last = m_lastSlotOf.try_emplace(object->GetImpl(), kNone).first->second;
  m_slots.push_back({object, number, last, count});
  last = slot;
  ++m_size;
}

bool PrdPointingList::Remove(const KIVBaseUnknown* object) {
  const auto found = object ? m_lastSlotOf.find(object->GetImpl()) : m_lastSlotOf.end();
  if (found == m_lastSlotOf.end()) return false;

  // releasing the object may call this list again, so it happens last
  const KIVBaseUnknown_var held(object);
  const int slots = static_cast<int>(m_slots.size());
  for (int slot = found->second; slot != kNone; slot = m_slots[slot].earlier) {
    m_slots[slot].object = nullptr;
    // Corrects each node that covers the slot: with 8 slots, emptying the fifth changes nodes 5, 6
    // and 8.
    for (int n = slot + 1; n <= slots; n += LowestBit(n)) --m_slots[n - 1].count;
    --m_size;
  }
  m_lastSlotOf.erase(found);
  if (2 * m_size < slots) Compact();
  return true;
}

// The list is already empty when `former` releases the objects, so a call back into it finds no
// old entries.
void PrdPointingList::Clear() { [[maybe_unused]] const auto former = std::exchange(*this, {}); }

int PrdPointingList::Find(const KIVBaseUnknown* object) const {
  const auto found = object ? m_lastSlotOf.find(object->GetImpl()) : m_lastSlotOf.end();
  return found == m_lastSlotOf.end() ? 0 : CountInFirst(found->second + 1);
}

KIVListValKIVBaseUnknown_var* PrdPointingList::NewListOfObjects() const {
  if (m_size == 0) return nullptr;
  auto* const objects = new KIVListValKIVBaseUnknown_var(m_size);
  for (const Slot& slot : m_slots) {
    if (slot.object) objects->Append(slot.object);
  }
  return objects;
}

KIVRawCollint* PrdPointingList::NewListOfNumbers() const {
  if (m_size == 0) return nullptr;
  auto* const numbers = new KIVRawCollint(m_size);
  for (const Slot& slot : m_slots) {
    if (slot.object) numbers->Append(slot.number);
  }
  return numbers;
}

int PrdPointingList::CountInFirst(int slots) const {
  int count = 0;
  for (int n = slots; n > 0; n -= LowestBit(n)) count += m_slots[n - 1].count;
  return count;
}

int PrdPointingList::SlotAt(int position) const {
  KIV_ASSERT(position >= 1 && position <= m_size);
  std::size_t passed = 0;
  // Skips blocks that hold fewer used slots than `position`. With five slots, the third empty,
  // position 3 skips two slots, then the empty one, and gives index 3.
  for (std::size_t step = std::bit_floor(m_slots.size()); step > 0; step /= 2) {
    if (passed + step > m_slots.size() || m_slots[passed + step - 1].count >= position) continue;
    passed += step;
    position -= m_slots[passed - 1].count;
  }
  return static_cast<int>(passed);
}

void PrdPointingList::Compact() {
  // `former` keeps the objects alive while Append rebuilds chains and counts; positions stay the
  // same.
  const PrdPointingList former = std::exchange(*this, {});
  for (const Slot& slot : former.m_slots) {
    if (slot.object) Append(slot.object, slot.number);
  }
}
