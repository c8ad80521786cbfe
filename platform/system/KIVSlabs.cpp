#include "platform/system/KIVSlabs.h"

#include <cstdlib>

namespace {

/// Left to the heap at the end of a slab, so that the next slab can follow without a gap.
constexpr std::size_t kHeapHeader = 2 * sizeof(void*);

}  // namespace

constinit KIVSlabs::Slab* KIVSlabs::s_open[kLargestBlock / kUnit] = {};

KIVSlabs::Slab& KIVSlabs::AddSlab(std::size_t bytes) {
  void* memory = nullptr;
  if (posix_memalign(&memory, kSlabSize, kSlabSize - kHeapHeader) != 0) throw std::bad_alloc();
  Slab& slab = *::new (memory) Slab;
  slab.untouched = reinterpret_cast<char*>(&slab + 1);
  slab.blockSize = static_cast<std::uint32_t>((bytes + kUnit - 1) / kUnit * kUnit);
  slab.room = slab.capacity = (kSlabSize - kHeapHeader - sizeof(Slab)) / slab.blockSize;
  Link(slab, OpenSlabs(bytes));
  return slab;
}

void KIVSlabs::RemoveSlab(Slab& slab) noexcept {
  Unlink(slab, OpenSlabs(slab.blockSize));
  std::free(&slab);
}

void KIVSlabs::Link(Slab& slab, Slab*& first) noexcept {
  slab.previous = nullptr;
  slab.next = std::exchange(first, &slab);
  if (slab.next) slab.next->previous = &slab;
}

void KIVSlabs::Unlink(Slab& slab, Slab*& first) noexcept {
  (slab.previous ? slab.previous->next : first) = slab.next;
  if (slab.next) slab.next->previous = slab.previous;
}
