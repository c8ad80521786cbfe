#include "platform/system/KIVSlabs.h"

#include <sys/mman.h>

#include <memory>

namespace {

constexpr std::size_t kRegionSize = 1 << 21;  // Also its alignment.

std::size_t slabsInUse = 0;

/// Maps twice as much, and keeps the aligned half.
char* MapRegion() {
  void* const memory =
      mmap(nullptr, 2 * kRegionSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) throw std::bad_alloc();
  const std::size_t before = -reinterpret_cast<std::uintptr_t>(memory) % kRegionSize;
  char* const region = static_cast<char*>(memory) + before;
  if (before != 0) munmap(memory, before);
  munmap(region + kRegionSize, kRegionSize - before);
  madvise(region, kRegionSize, MADV_HUGEPAGE);  // Only advice: small pages do as well, slower.
  return region;
}

}  // namespace

constinit KIVSlabs::Area* KIVSlabs::s_openSlabs[kLargestBlock / kUnit] = {};
constinit KIVSlabs::Area* KIVSlabs::s_openRegions = nullptr;
constinit std::size_t KIVSlabs::s_blocksTaken = 0;

std::size_t KIVSlabs::BytesInUse() { return slabsInUse * kSlabSize; }

void KIVSlabs::AddRegion() {
  auto region = std::make_unique<Area>(Area{nullptr, kSlabSize, kRegionSize / kSlabSize});
  region->untouched = MapRegion();
  Link(*region.release(), s_openRegions);
}

/// What is known of a slab stands before its blocks.
void KIVSlabs::AddSlab(std::size_t bytes) {
  if (!s_openRegions) AddRegion();
  Area* const region = s_openRegions;
  char* const memory = static_cast<char*>(Cut(s_openRegions));
  const auto blockSize = std::uint32_t((bytes + kUnit - 1) / kUnit * kUnit);
  const auto blocks = std::uint32_t((kSlabSize - sizeof(Area)) / blockSize);
  Link(*::new (memory) Area{memory + sizeof(Area), blockSize, blocks, region}, OpenSlabs(bytes));
  ++slabsInUse;
}

void KIVSlabs::RemoveSlab(Area& slab) noexcept {
  --slabsInUse;
  Unlink(slab, OpenSlabs(slab.pieceSize));
  Area* const region = slab.region;
  if (!PutBack(&slab, *region, s_openRegions)) return;
  Unlink(*region, s_openRegions);
  delete region;
  munmap(reinterpret_cast<void*>(reinterpret_cast<std::uintptr_t>(&slab) & -kRegionSize),
         kRegionSize);
}

void KIVSlabs::Link(Area& area, Area*& first) noexcept {
  area.previous = nullptr;
  area.next = std::exchange(first, &area);
  if (area.next) area.next->previous = &area;
}

void KIVSlabs::Unlink(Area& area, Area*& first) noexcept {
  (area.previous ? area.previous->next : first) = area.next;
  if (area.next) area.next->previous = area.previous;
}
