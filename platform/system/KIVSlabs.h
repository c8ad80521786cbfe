#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <utility>

/// Memory for the small objects of which a model has millions. Blocks of one size are cut from
/// slabs: they need no header, those made together lie together, and a walk over them reads memory
/// in order. A slab goes back to the heap with its last block. For the application thread only.
class KIVSlabs {
 public:
  /// Blocks are aligned to this, and to twice this where their size is a multiple of that.
  static constexpr std::size_t kUnit = 8;

  static void* Take(std::size_t bytes) {
    if (!Serves(bytes)) return ::operator new(bytes);
    Slab*& open = OpenSlabs(bytes);
    Slab& slab = open ? *open : AddSlab(bytes);
    if (--slab.room == 0) Unlink(slab, open);
    if (slab.given) return std::exchange(slab.given, slab.given->next);
    return std::exchange(slab.untouched, slab.untouched + slab.blockSize);
  }

  /// `bytes` is what the block was taken with.
  static void Give(void* block, std::size_t bytes) noexcept {
    if (!Serves(bytes)) return ::operator delete(block);
    Slab& slab = *reinterpret_cast<Slab*>(reinterpret_cast<std::uintptr_t>(block) & -kSlabSize);
    slab.given = ::new (block) Given{slab.given};
    if (slab.room++ == 0) {
      Link(slab, OpenSlabs(bytes));
    } else if (slab.room == slab.capacity && (slab.previous || slab.next)) {
      RemoveSlab(slab);
    }
  }

 private:
  static constexpr std::size_t kSlabSize = 1 << 16;  // Also its alignment.
  static constexpr std::size_t kLargestBlock = 512;
  // Recycled memory would hide a use after release from the address sanitizer.
#if defined(__SANITIZE_ADDRESS__)
  static constexpr bool kIsOn = false;
#elif defined(__has_feature)
  static constexpr bool kIsOn = !__has_feature(address_sanitizer);
#else
  static constexpr bool kIsOn = true;
#endif

  struct Given {
    Given* next;
  };
  /// Stands before its blocks. The slabs of one size that have room are linked to each other.
  struct alignas(2 * kUnit) Slab {
    Given* given = nullptr;
    char* untouched;
    Slab* previous = nullptr;
    Slab* next = nullptr;
    std::uint32_t blockSize, capacity, room;
  };

  static bool Serves(std::size_t bytes) { return kIsOn && bytes - 1 < kLargestBlock; }
  static Slab*& OpenSlabs(std::size_t bytes) { return s_open[(bytes - 1) / kUnit]; }
  static Slab& AddSlab(std::size_t bytes);
  static void RemoveSlab(Slab& slab) noexcept;
  static void Link(Slab& slab, Slab*& first) noexcept;
  static void Unlink(Slab& slab, Slab*& first) noexcept;

  static Slab* s_open[kLargestBlock / kUnit];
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
