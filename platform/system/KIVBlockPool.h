#pragma once

// Private to platform/system.

#include <cstddef>
#include <new>

namespace kiv_detail {

/// Recycles the memory of objects that are made for one request, so that a walk which asks each of
/// a million components for a code extension allocates once. Sizes are counted in units.
class BlockPool {
 public:
  static constexpr std::size_t kUnit = alignof(std::max_align_t);

  static std::size_t UnitsFor(std::size_t bytes) { return (bytes + kUnit - 1) / kUnit; }

  static void* Take(std::size_t units) {
    if (units >= kSizes || !s_shelves[units].first) return ::operator new(units* kUnit);
    Shelf& shelf = s_shelves[units];
    FreeBlock* const block = shelf.first;
    shelf.first = block->next;
    --shelf.count;
    return block;
  }

  static void Give(void* block, std::size_t units) noexcept {
    if (!kRecycles || units >= kSizes || s_shelves[units].count == kBlocksPerSize) {
      ::operator delete(block);
      return;
    }
    Shelf& shelf = s_shelves[units];
    shelf.first = ::new (block) FreeBlock{shelf.first};
    ++shelf.count;
  }

 private:
  struct FreeBlock {
    FreeBlock* next;
  };
  struct Shelf {
    FreeBlock* first;
    std::size_t count;
  };

  // Recycled memory would hide a use after release from the address sanitizer.
#if defined(__SANITIZE_ADDRESS__)
  static constexpr bool kRecycles = false;
#elif defined(__has_feature)
  static constexpr bool kRecycles = !__has_feature(address_sanitizer);
#else
  static constexpr bool kRecycles = true;
#endif
  static constexpr std::size_t kSizes = 32;
  static constexpr std::size_t kBlocksPerSize = 16384;

  static inline Shelf s_shelves[kSizes];
};

}  // namespace kiv_detail
