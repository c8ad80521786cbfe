#pragma once

#include <cstddef>

#include "platform/system/KIVSlabs.h"

/// Finds elements by hash in an array that its owner keeps. It knows the hash of each position 0 …
/// Size() - 1, and not the elements. It mixes the hashes itself, so weak ones will do.
class KIVHashIndex {
 public:
  static constexpr int kNone = -1;

  /// A position that has this hash and for which `isWanted(position)` is true, or kNone.
  template <class Predicate>
  int Find(std::size_t hash, const Predicate& isWanted) const {
    if (m_links.empty()) return kNone;
    const unsigned mixed = Mix(hash);
    for (int at = m_buckets[BucketOf(mixed)]; at != kNone; at = m_links[at].next) {
      if (m_links[at].hash == mixed && isWanted(at)) return at;
    }
    return kNone;
  }

  /// Adds the position Size().
  void Append(std::size_t hash);
  /// Removes a position. The last position moves to its place; the owner must move the element,
  /// too.
  void Remove(int position);
  void Clear();
  int Size() const { return static_cast<int>(m_links.size()); }

 private:
  struct Link {
    unsigned hash;
    int next;
  };

  static unsigned Mix(std::size_t hash) {
    return static_cast<unsigned>(((hash ^ (hash >> 31)) * 0x9E3779B97F4A7C15ull) >> 32);
  }
  std::size_t BucketOf(unsigned mixed) const { return mixed & (m_buckets.size() - 1); }
  int& LinkTo(int position);
  void Chain(int position);

  KIVSlabVector<int> m_buckets;  // Their number is a power of two.
  KIVSlabVector<Link> m_links;
};
