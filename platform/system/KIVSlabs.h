#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <utility>
#include <vector>

/// Memory for the small objects of which a model has millions, and for lists of them. Blocks of one
/// size are cut from a *slab*. They need no header, and those made one after the other lie side by
/// side, so a walk over them reads memory in order. A long list takes several whole slabs. Slabs
/// are cut from *regions* the size of a huge page, which saves page faults that would cost more
/// than all the work on a new object. A slab is freed with its last block, a region with its last
/// slab. Only the application thread may use this class; a thread of its own prepares the next
/// regions.
class KIVSlabs {
 public:
  /// Every block is aligned to kUnit bytes. One whose size is a multiple of 2 * kUnit is aligned to
  /// that.
  static constexpr std::size_t kUnit = 8;

  static void* Take(std::size_t bytes) {
    return IsSmall(bytes) ? TakeFromSlab(bytes) : TakeLarge(bytes);
  }

  /// Frees a block. `bytes` is the size with which it was taken.
  static void Give(void* block, std::size_t bytes) noexcept {
    IsSmall(bytes) ? GiveToSlab(block, bytes) : GiveLarge(block, bytes);
  }

  /// The bytes of all slabs in use. The statistics of the heap don't include them.
  static std::size_t BytesInUse();
  /// How many blocks have been cut from slabs so far.
  static std::size_t BlocksTaken() { return s_blocksTaken; }

 private:
  class Regions;

  static constexpr std::size_t kSlabSize = 1 << 16;  // Also its alignment.
  static constexpr std::size_t kLargestSmall = 512;
  static constexpr std::size_t kLargestInSlab = 5 << 12;  // Three of these fill a slab.
  // Under the address sanitizer slabs are off, since memory that is used again would hide a use
  // after release. How the library was built counts for programs, too, since they free what it has
  // allocated.
#ifdef KIV_NO_SLABS
  static constexpr bool kIsOn = false;
#else
  static constexpr bool kIsOn = true;
#endif

  struct Given {
    Given* next;
  };
  /// The head of a slab. The slabs of one block size that have room form a list.
  struct alignas(2 * kUnit) Slab {
    char* untouched;
    std::uint32_t blockSize, capacity;
    std::uint32_t room = capacity;
    Given* given = nullptr;
    Slab* previous = nullptr;
    Slab* next = nullptr;
  };

  static bool IsSmall(std::size_t bytes) { return kIsOn && bytes - 1 < kLargestSmall; }
  static Slab*& OpenSlabs(std::size_t bytes) { return s_openSlabs[(bytes - 1) / kUnit]; }

  static void* TakeFromSlab(std::size_t bytes) {
    ++s_blocksTaken;
    Slab*& open = OpenSlabs(bytes);
    if (!open) AddSlab(bytes);
    Slab& slab = *open;
    if (--slab.room == 0) Unlink(slab, open);
    if (slab.given) return std::exchange(slab.given, slab.given->next);
    return std::exchange(slab.untouched, slab.untouched + slab.blockSize);
  }
  /// Frees a block. A slab that is then empty is freed, too, unless it is the only one with room.
  static void GiveToSlab(void* block, std::size_t bytes) noexcept {
    Slab& slab = *reinterpret_cast<Slab*>(reinterpret_cast<std::uintptr_t>(block) & -kSlabSize);
    slab.given = ::new (block) Given{slab.given};
    if (slab.room++ == 0) Link(slab, OpenSlabs(bytes));
    if (slab.room == slab.capacity && (slab.previous || slab.next)) RemoveSlab(slab);
  }

  /// Whether a block comes from the heap: it is too large to share a slab, and too small to fill
  /// one.
  static bool IsForHeap(std::size_t bytes);
  static void* TakeLarge(std::size_t bytes);
  static void GiveLarge(void* block, std::size_t bytes) noexcept;
  static void AddSlab(std::size_t bytes);
  static void RemoveSlab(Slab& slab) noexcept;
  static void Link(Slab& slab, Slab*& first) noexcept;
  static void Unlink(Slab& slab, Slab*& first) noexcept;

  static Slab* s_openSlabs[kLargestInSlab / kUnit];
  static std::size_t s_blocksTaken;
};

/// Base of classes whose objects live in slabs. A class whose objects are deleted through a pointer
/// to a base needs a virtual destructor, so that the size is known.
struct KIVSlabAllocated {
  static void* operator new(std::size_t bytes) { return KIVSlabs::Take(bytes); }
  static void operator delete(void* object, std::size_t bytes) { KIVSlabs::Give(object, bytes); }
};

/// Lets a standard container keep its elements in slabs.
template <class T>
struct KIVSlabAllocator {
  using value_type = T;

  KIVSlabAllocator() = default;
  template <class Other>
  constexpr KIVSlabAllocator(const KIVSlabAllocator<Other>&) noexcept {}

  T* allocate(std::size_t count) { return static_cast<T*>(KIVSlabs::Take(count * sizeof(T))); }
  void deallocate(T* items, std::size_t count) { KIVSlabs::Give(items, count * sizeof(T)); }
  bool operator==(const KIVSlabAllocator&) const = default;
};

template <class T>
using KIVSlabVector = std::vector<T, KIVSlabAllocator<T>>;
