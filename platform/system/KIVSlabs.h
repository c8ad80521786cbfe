#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <utility>
#include <vector>

/// Memory for the small objects of which a model has millions, and for the lists of them. Blocks of
/// one size are cut from slabs: they need no header, those made together lie together, and a walk
/// over them reads memory in order. A long list takes a run of whole slabs. Slabs in turn are cut
/// from regions of one huge page, which spares the page faults that would otherwise cost more than
/// all the work on a new object. A slab is given back with its last block, a region with its last
/// slab. For the application thread only; a thread of their own readies the regions it needs next.
class KIVSlabs {
 public:
  /// Blocks are aligned to this, and to twice this where their size is a multiple of that.
  static constexpr std::size_t kUnit = 8;

  static void* Take(std::size_t bytes) {
    return IsSmall(bytes) ? TakeFromSlab(bytes) : TakeLarge(bytes);
  }

  /// `bytes` is what the block was taken with.
  static void Give(void* block, std::size_t bytes) noexcept {
    IsSmall(bytes) ? GiveToSlab(block, bytes) : GiveLarge(block, bytes);
  }

  /// The bytes of all slabs in use, which the heap's own statistics do not know of.
  static std::size_t BytesInUse();
  /// How many blocks have been cut from slabs so far.
  static std::size_t BlocksTaken() { return s_blocksTaken; }

 private:
  class Regions;

  static constexpr std::size_t kSlabSize = 1 << 16;  // Also its alignment.
  static constexpr std::size_t kLargestSmall = 512;
  static constexpr std::size_t kLargestInSlab = 4096;
  // Recycled memory would hide a use after release from the address sanitizer. The library's build
  // decides for its users too, since they give back what it has taken.
#ifdef KIV_NO_SLABS
  static constexpr bool kIsOn = false;
#else
  static constexpr bool kIsOn = true;
#endif

  struct Given {
    Given* next;
  };
  /// The slabs of one block size that have room form a list.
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
  /// The slab goes when it is empty, and not the only one with room.
  static void GiveToSlab(void* block, std::size_t bytes) noexcept {
    Slab& slab = *reinterpret_cast<Slab*>(reinterpret_cast<std::uintptr_t>(block) & -kSlabSize);
    slab.given = ::new (block) Given{slab.given};
    if (slab.room++ == 0) Link(slab, OpenSlabs(bytes));
    if (slab.room == slab.capacity && (slab.previous || slab.next)) RemoveSlab(slab);
  }

  /// Too large to share a slab, and too small to fill one.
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

/// A base for classes whose objects live in slabs. One that is deleted through a base needs a
/// virtual destructor, which tells the size.
struct KIVSlabAllocated {
  static void* operator new(std::size_t bytes) { return KIVSlabs::Take(bytes); }
  static void operator delete(void* object, std::size_t bytes) { KIVSlabs::Give(object, bytes); }
};

/// The same for the elements of standard containers.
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
