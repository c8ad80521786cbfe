#include "platform/system/KIVSlabs.h"

#include <sys/mman.h>

#include <algorithm>
#include <atomic>
#include <bit>
#include <exception>
#include <map>

#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/KIVThread.h"

namespace {

constexpr std::size_t kRegionSize = 1 << 21;  // Also its alignment.

std::size_t slabsInUse = 0;

std::size_t RoundUp(std::size_t bytes, std::size_t unit) {
  return (bytes + unit - 1) / unit * unit;
}

/// The size of the block that a slab gives for `bytes`. A quarter more at most, which leaves few
/// sizes, and so few slabs that are nearly empty.
std::size_t SharedSize(std::size_t bytes) { return RoundUp(bytes, std::bit_ceil(bytes) / 8); }

/// Asks the system for whole regions; null when it has none. Maps one region more than needed, and
/// keeps the part that is aligned.
char* TryToMapRegions(std::size_t bytes) {
  void* const memory = mmap(nullptr, bytes + kRegionSize, PROT_READ | PROT_WRITE,
                            MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (memory == MAP_FAILED) return nullptr;
  const std::size_t before = -reinterpret_cast<std::uintptr_t>(memory) % kRegionSize;
  char* const start = static_cast<char*>(memory) + before;
  if (before != 0) munmap(memory, before);
  munmap(start + bytes, kRegionSize - before);
  madvise(start, bytes, MADV_HUGEPAGE);  // Only advice: small pages do as well, slower.
  return start;
}

/// May also have what is laid aside for steps, though none is under way: a mere look at an assembly
/// makes copies, and must not leave half of one.
char* MapRegions(std::size_t bytes) {
  if (char* const regions = TryToMapRegions(bytes)) return regions;
  const KIVMemoryReserve reserve;
  for (;;) {
    std::get_new_handler()();
    if (char* const regions = TryToMapRegions(bytes)) return regions;
  }
}

/// Regions that are prepared before they are needed. The system clears a page when it is first
/// touched, and a growing model would wait for that as long as for its own work. So once a program
/// has grown to some size, a thread touches the pages of its next regions. It uses no locks: in a
/// forked process the thread is missing, and the process goes on without it.
class RegionsAhead {
 public:
  char* Take() {
    if (++m_taken == kSmallProgram) Start();
    m_taken.notify_one();
    for (std::atomic<char*>& place : m_ready) {
      if (char* const region = place.exchange(nullptr)) return region;
    }
    return MapRegions(kRegionSize);
  }

 private:
  static constexpr int kSmallProgram = 16;

  void Start() {
    try {
      KIVMakeThread([this] { KeepReady(); }).detach();
    } catch (const std::exception&) {  // Then every region is touched when it is used.
    }
  }

  void KeepReady() {
    for (int taken = m_taken;; m_taken.wait(taken), taken = m_taken) {
      for (std::atomic<char*>& place : m_ready) {
        if (!place) place = TouchedRegion();
      }
    }
  }

  static char* TouchedRegion() {
    constexpr std::size_t kSmallestPage = 4096;
    char* const region = TryToMapRegions(kRegionSize);
    for (std::size_t i = 0; region && i < kRegionSize; i += kSmallestPage) {
      static_cast<volatile char*>(region)[i] = 0;
    }
    return region;
  }

  std::atomic<int> m_taken = 0;
  std::atomic<char*> m_ready[4] = {};
};

constinit RegionsAhead regionsAhead;

}  // namespace

/// Allocates and frees slabs, one or several in a row. More than fit into one region get regions of
/// their own.
class KIVSlabs::Regions {
 public:
  static Regions& Get() {
    static Regions& regions = *new Regions;
    return regions;
  }

  char* Take(std::size_t bytes) {
    const std::size_t count = SlabsFor(bytes);
    char* const run = bytes > kRegionSize ? MapRegions(count * kSlabSize) : TakeFromRegion(count);
    slabsInUse += count;
    return run;
  }

  void Give(void* run, std::size_t bytes) noexcept {
    const std::size_t count = SlabsFor(bytes);
    slabsInUse -= count;
    if (bytes > kRegionSize) return (void)munmap(run, count * kSlabSize);

    const std::size_t offset = reinterpret_cast<std::uintptr_t>(run) % kRegionSize;
    char* const start = static_cast<char*>(run) - offset;
    m_open.insert(m_full.extract(start));
    if ((m_open.at(start) |= Run(count) << offset / kSlabSize) != kAll) return;
    // A few empty regions are kept, since memory that is freed is often needed again soon.
    const auto isEmpty = [](const auto& region) { return region.second == kAll; };
    const auto spare = std::size_t(std::count_if(m_open.begin(), m_open.end(), isEmpty));
    if (spare <= 1 + m_full.size() / 8) return;
    m_open.erase(start);
    munmap(start, kRegionSize);
  }

 private:
  using Bits = std::uint32_t;  // One for each slab of a region.
  static constexpr Bits kAll = ~Bits(0);
  static constexpr std::size_t kSlabs = kRegionSize / kSlabSize;
  static_assert(std::popcount(kAll) == kSlabs);

  static Bits Run(std::size_t count) { return kAll >> (kSlabs - count); }
  static std::size_t SlabsFor(std::size_t bytes) {
    return RoundUp(bytes, bytes > kRegionSize ? kRegionSize : kSlabSize) / kSlabSize;
  }

  char* TakeFromRegion(std::size_t count) {
    for (auto region = m_open.begin();; ++region) {
      if (region == m_open.end()) region = m_open.emplace(regionsAhead.Take(), kAll).first;
      auto& [start, free] = *region;
      for (std::size_t first = std::countr_zero(free); first + count <= kSlabs; ++first) {
        const Bits wanted = Run(count) << first;
        if ((free & wanted) != wanted) continue;
        free &= ~wanted;
        if (free == 0) m_full.insert(m_open.extract(region));
        return start + first * kSlabSize;
      }
    }
  }

  std::map<char*, Bits> m_open, m_full;  // By address, with a bit for each free slab.
};

constinit KIVSlabs::Slab* KIVSlabs::s_openSlabs[kLargestInSlab / kUnit] = {};
constinit std::size_t KIVSlabs::s_blocksTaken = 0;

std::size_t KIVSlabs::BytesInUse() { return slabsInUse * kSlabSize; }

bool KIVSlabs::IsForHeap(std::size_t bytes) {
  return !kIsOn || bytes == 0 || (bytes > kLargestInSlab && bytes < kSlabSize);
}

void* KIVSlabs::TakeLarge(std::size_t bytes) {
  if (IsForHeap(bytes)) {
    const KIVMemoryReserve reserve;
    return ::operator new(bytes);
  }
  return bytes <= kLargestInSlab ? TakeFromSlab(SharedSize(bytes)) : Regions::Get().Take(bytes);
}

void KIVSlabs::GiveLarge(void* block, std::size_t bytes) noexcept {
  if (IsForHeap(bytes)) {
    ::operator delete(block);
  } else if (bytes <= kLargestInSlab) {
    GiveToSlab(block, SharedSize(bytes));
  } else {
    Regions::Get().Give(block, bytes);
  }
}

/// Adds a slab for blocks of one size. Its head, a Slab, lies before the blocks.
void KIVSlabs::AddSlab(std::size_t bytes) {
  char* const memory = Regions::Get().Take(kSlabSize);
  const auto blockSize = std::uint32_t(RoundUp(bytes, kUnit));
  const auto blocks = std::uint32_t((kSlabSize - sizeof(Slab)) / blockSize);
  Link(*::new (memory) Slab{memory + sizeof(Slab), blockSize, blocks}, OpenSlabs(bytes));
}

void KIVSlabs::RemoveSlab(Slab& slab) noexcept {
  Unlink(slab, OpenSlabs(slab.blockSize));
  Regions::Get().Give(&slab, kSlabSize);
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
