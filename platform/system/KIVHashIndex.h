#pragma once

#include <cstddef>

#include "platform/system/KIVSlabs.h"

/// Finds elements by hash in an array that its owner keeps: knows the hash of each position
/// 0 … Size() - 1, and nothing of the elements. Mixes the hashes itself, so weak ones will do.
class KIVHashIndex {
 public:
  static constexpr int kNone = -1;

  /// A position with this hash for which `isWanted(position)` holds, or kNone.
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
  /// Forgets a position. The last one takes its place, as it must in the owner's array.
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

  KIVSlabVector<int> m_buckets;  // A power of two of them.
  KIVSlabVector<Link> m_links;
};
