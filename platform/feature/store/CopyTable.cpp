/*
 * Keeps the table's single word in one of three states: zero, the address of the only copy, or the
 * address of a slab block plus 1. Insert moves it on to the next state when needed, and Erase
 * returns it to zero when the last copy leaves.
 */
#include "platform/feature/store/CopyTable.h"

#include "platform/feature/store/Feature.h"
#include "platform/system/KIVSlabs.h"

namespace kiv_feature {

CopyTable::~CopyTable() {
  if (IsTable()) KIVSlabs::Give(Table(), BytesFor(Table()->capacity));
}

void CopyTable::Insert(Feature& copy) {
  if (IsEmpty()) {
    m_word = reinterpret_cast<std::uintptr_t>(&copy);
    return;
  }
  if (!IsTable()) Grow(kLeastCapacity);
  // Half of the cells stay empty, so that each probe meets an empty one and ends. With 8 cells,
  // the fifth copy first doubles them to 16.
  if (Table()->count * 2 == Table()->capacity) Grow(Table()->capacity * 2);
  Put(copy);
}

void CopyTable::Erase(const Feature& copy) {
  if (!IsTable() || --Table()->count == 0) {
    CopyTable emptied;
    emptied.m_word = std::exchange(m_word, 0);
    return;
  }
  const std::span<Feature*> cells = Cells();
  // The copy must be in the table: the search for its cell has no other end.
  std::size_t hole = Home(copy.Origin().number, cells);
  while (cells[hole] != &copy) hole = After(hole, cells);
  // A copy that was pushed past the hole moves back into it, so that no search ends too early.
  const std::size_t mask = cells.size() - 1;
  for (std::size_t at = After(hole, cells); cells[at]; at = After(at, cells)) {
    const std::size_t home = Home(cells[at]->Origin().number, cells);
    // With the hole at 3 and `at` 5, a copy whose home is 4 stays (1 < 2), and one whose home is 3
    // moves.
    if (((at - home) & mask) < ((at - hole) & mask)) continue;
    cells[hole] = cells[at];
    hole = at;
  }
  cells[hole] = nullptr;
}

void CopyTable::Grow(std::uint32_t capacity) {
  void* const memory = KIVSlabs::Take(BytesFor(capacity));
  // On return, `old` gives the former block back; a single copy had none.
  CopyTable old;
  old.m_word = m_word;
  m_word = reinterpret_cast<std::uintptr_t>(::new (memory) Header{capacity, 0}) + 1;
  std::uninitialized_fill_n(Cells().data(), capacity, nullptr);
  old.ForEach([this](Feature& copy) { Put(copy); });
}

void CopyTable::Put(Feature& copy) {
  const std::span<Feature*> cells = Cells();
  std::size_t at = Home(copy.Origin().number, cells);
  while (cells[at]) at = After(at, cells);
  cells[at] = &copy;
  ++Table()->count;
}

}  // namespace kiv_feature
