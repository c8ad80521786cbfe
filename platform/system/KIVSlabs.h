#pragma once

#include <cstddef>
#include <cstdint>
#include <new>
#include <utility>

/// Memory for the small objects of which a model has millions. Blocks of one size are cut from
/// slabs: they need no header, those made together lie together, and a walk over them reads memory
/// in order. Slabs in turn are cut from regions of one huge page, which spares the page faults that
/// would otherwise cost more than all the work on a new object. A slab is given back with its last
/// block, a region with its last slab. For the application thread only.
class KIVSlabs {
 public:
  /// Blocks are aligned to this, and to twice this where their size is a multiple of that.
  static constexpr std::size_t kUnit = 8;

  static void* Take(std::size_t bytes) {
    if (!Serves(bytes)) return ::operator new(bytes);
    ++s_blocksTaken;
    Area*& open = OpenSlabs(bytes);
    if (!open) AddSlab(bytes);
    return Cut(open);
  }

  /// `bytes` is what the block was taken with.
  static void Give(void* block, std::size_t bytes) noexcept {
    if (!Serves(bytes)) return ::operator delete(block);
    Area& slab = *reinterpret_cast<Area*>(reinterpret_cast<std::uintptr_t>(block) & -kSlabSize);
    if (PutBack(block, slab, OpenSlabs(bytes))) RemoveSlab(slab);
  }

  /// The bytes of all slabs in use, which the heap's own statistics do not know of.
  static std::size_t BytesInUse();
  /// How many blocks have been cut from slabs so far.
  static std::size_t BlocksTaken() { return s_blocksTaken; }

 private:
  static constexpr std::size_t kSlabSize = 1 << 16;  // Also its alignment.
  static constexpr std::size_t kLargestBlock = 512;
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
  /// A slab or a region: memory for pieces of one size. Those that have room form a list.
  struct alignas(2 * kUnit) Area {
    char* untouched;
    std::uint32_t pieceSize, capacity;
    Area* region = nullptr;  // Of a slab.
    std::uint32_t room = capacity;
    Given* given = nullptr;
    Area* previous = nullptr;
    Area* next = nullptr;
  };

  static bool Serves(std::size_t bytes) { return kIsOn && bytes - 1 < kLargestBlock; }
  static Area*& OpenSlabs(std::size_t bytes) { return s_openSlabs[(bytes - 1) / kUnit]; }

  static void* Cut(Area*& open) {
    Area& area = *open;
    if (--area.room == 0) Unlink(area, open);
    if (area.given) return std::exchange(area.given, area.given->next);
    return std::exchange(area.untouched, area.untouched + area.pieceSize);
  }
  /// Whether the area can go: it is empty now, and not the only one with room.
  static bool PutBack(void* piece, Area& area, Area*& open) noexcept {
    area.given = ::new (piece) Given{area.given};
    if (area.room++ == 0) Link(area, open);
    return area.room == area.capacity && (area.previous || area.next);
  }

  static void AddRegion();
  static void AddSlab(std::size_t bytes);
  static void RemoveSlab(Area& slab) noexcept;
  static void Link(Area& area, Area*& first) noexcept;
  static void Unlink(Area& area, Area*& first) noexcept;

  static Area* s_openSlabs[kLargestBlock / kUnit];
  static Area* s_openRegions;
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
