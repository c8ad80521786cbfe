#pragma once

#include <algorithm>
#include <bit>
#include <cstdint>
#include <memory>
#include <utility>

#include "platform/system/KIVSlabs.h"

namespace kiv_feature {

/// Has the processor fetch the start of an object that is read soon. A walk over a million features
/// mostly waits for memory.
inline void Prefetch(const void* object) {
  __builtin_prefetch(object);
  __builtin_prefetch(static_cast<const char*>(object) + 64);
}

/// A Sequence that has had more than one item.
///
/// The items lie in chunks, so a change moves a few hundred pointers at most, and a Fenwick tree
/// over the sizes of the chunks turns an index into an item and back. All of it is logarithmic.
template <class T, class Order>
class LongSequence : public KIVSlabAllocated {
 public:
  /// Remembers where the last search ended. Any value is valid.
  struct Hint {
    std::size_t chunk = 0;
    std::size_t offset = 0;
  };

  int Size() const { return m_size; }
  bool IsEmpty() const { return m_size == 0; }
  T* Last() const { return m_size ? m_chunks.back().items.back() : nullptr; }

  /// `visit` must not change the sequence.
  template <class Visit>
  void ForEach(const Visit& visit) const {
    for (const Chunk& chunk : m_chunks) {
      for (T* item : chunk.items) visit(*item);
    }
  }

  /// Whether an item passes the test, which must not change the sequence. Looks at both ends first.
  template <class Test>
  bool HasAny(const Test& test) const {
    const auto isIn = [&](const Chunk& chunk) {
      return std::any_of(chunk.items.begin(), chunk.items.end(),
                         [&](const T* item) { return test(*item); });
    };
    for (std::size_t first = 0, end = m_chunks.size(); first < end; ++first) {
      if (isIn(m_chunks[first]) || isIn(m_chunks[--end])) return true;
    }
    return false;
  }

  /// The first item whose number is at least `number`; null when there is none. A walk that passes
  /// the same hint to each call takes constant time for a step, even if the sequence changes
  /// between two steps.
  T* From(std::int64_t number, Hint& hint) const {
    Hint next{hint.chunk, hint.offset + 1};
    if (!IsFirstFrom(number, next)) {
      if (!m_size || m_chunks.back().lastNumber < number) return nullptr;
      next = hint;
      if (!IsFirstFrom(number, next)) next = {hint.chunk + 1, 0};
      if (!IsFirstFrom(number, next)) next = Search(number);
    }
    hint = next;
    const KIVSlabVector<T*>& items = m_chunks[hint.chunk].items;
    if (hint.offset + 1 < items.size()) Prefetch(items[hint.offset + 1]);
    return items[hint.offset];
  }

  T* Find(std::int64_t number) const {
    if (!m_size || m_chunks.back().lastNumber < number) return nullptr;
    const Hint at = Search(number);
    T* const item = m_chunks[at.chunk].items[at.offset];
    return Order::Of(*item) == number ? item : nullptr;
  }

  /// The item at the index, from 0, which must exist.
  T& At(int index) const {
    const Hint at = Locate(index);
    return *m_chunks[at.chunk].items[at.offset];
  }

  /// The index of the item, from 0. The item must be in the sequence.
  int IndexOf(const T& item) const {
    const Hint at = Locate(item);
    int index = int(at.offset);
    if (at.chunk > 0) BuildTree();
    for (std::size_t node = at.chunk; node > 0; node &= node - 1) index += m_tree[node - 1];
    return index;
  }

  void Insert(T& item) {
    const std::int64_t number = Order::Of(item);
    if (!m_size || m_chunks.back().lastNumber < number) return Append(item);
    Hint at = Search(number);
    if (m_chunks[at.chunk].items.size() == kChunkSize) {
      Split(at.chunk);
      at = Search(number);
    }
    KIVSlabVector<T*>& items = m_chunks[at.chunk].items;
    items.insert(items.begin() + at.offset, &item);
    Count(at.chunk, 1);
  }

  /// Takes out the item, which must be in the sequence.
  void Erase(const T& item) {
    const Hint at = Locate(item);
    Chunk& chunk = m_chunks[at.chunk];
    chunk.items.erase(chunk.items.begin() + at.offset);
    Count(at.chunk, -1);
    if (at.offset < chunk.items.size()) return;
    if (at.offset > 0) {
      chunk.lastNumber = Order::Of(*chunk.items.back());
      return;
    }
    m_chunks.erase(m_chunks.begin() + at.chunk);
    if (at.chunk == m_chunks.size() && !m_tree.empty()) {
      m_tree.pop_back();
    } else {
      m_tree.clear();
    }
  }

  /// Inserts the item at the index, 0 to Size(), and gives it a number that fits there.
  void InsertAt(int index, T& item) {
    if (index == m_size) {
      Order::Set(item, m_size ? m_chunks.back().lastNumber + kGap : 0);
    } else if (index == 0) {
      Order::Set(item, NumberAt(0) - kGap);
    } else {
      const std::int64_t before = NumberAt(index - 1);
      const std::int64_t gap = NumberAt(index) - before;
      if (gap < 2) {
        SpreadAround(index);
        return InsertAt(index, item);
      }
      Order::Set(item, before + gap / 2);
    }
    Insert(item);
  }

 private:
  static constexpr std::size_t kChunkSize = 256;
  static constexpr std::int64_t kGap = 1 << 24;
  static constexpr std::int64_t kLeastGap = 1 << 8;

  struct Chunk {
    std::int64_t lastNumber = 0;
    KIVSlabVector<T*> items;  // Never empty.
  };

  std::int64_t NumberAt(int index) const { return Order::Of(At(index)); }

  bool IsFirstFrom(std::int64_t number, Hint at) const {
    if (at.chunk >= m_chunks.size()) return false;
    const KIVSlabVector<T*>& items = m_chunks[at.chunk].items;
    if (at.offset >= items.size() || Order::Of(*items[at.offset]) < number) return false;
    if (at.offset > 0) return Order::Of(*items[at.offset - 1]) < number;
    return at.chunk == 0 || m_chunks[at.chunk - 1].lastNumber < number;
  }

  /// Guesses the index of the number in a chunk or list of `count` numbers, as if they lay evenly
  /// above `from` and up to `to`.
  static std::size_t Guess(std::int64_t number, std::int64_t from, std::int64_t to,
                           std::size_t count) {
    if (number <= from) return 0;
    const double share = (double(number - from) - 0.5) / double(to - from);
    return std::min(std::size_t(share * double(count)), count - 1);
  }

  /// The first index for which `isBefore` is false, as it is known to be for `last`. The numbers
  /// mostly do lie evenly, so the search widens from a guess, and reads two or three items. In a
  /// long list each read may cost a cache miss.
  template <class IsBefore>
  static std::size_t SearchAround(std::size_t guess, std::size_t last, const IsBefore& isBefore) {
    std::size_t from = guess, to = guess;
    for (std::size_t reach = 1; from > 0 && !isBefore(from - 1); reach *= 2) {
      from -= std::min(reach, from);
    }
    for (std::size_t reach = 1; to < last && isBefore(to); reach *= 2) {
      to = std::min(to + reach, last);
    }
    while (from < to) {
      const std::size_t middle = from + (to - from) / 2;
      isBefore(middle) ? from = middle + 1 : to = middle;
    }
    return from;
  }

  std::size_t ChunkOf(std::int64_t number) const {
    const std::int64_t from = m_chunks.front().lastNumber;
    if (number <= from) return 0;
    const std::size_t last = m_chunks.size() - 1;
    const auto isBefore = [&](std::size_t at) { return m_chunks[at].lastNumber < number; };
    return SearchAround(1 + Guess(number, from, m_chunks[last].lastNumber, last), last, isBefore);
  }

  std::size_t GuessIn(std::size_t chunk, std::int64_t number) const {
    const auto& [lastNumber, items] = m_chunks[chunk];
    const std::int64_t from = chunk > 0 ? m_chunks[chunk - 1].lastNumber : Order::Of(*items[0]) - 1;
    return Guess(number, from, lastNumber, items.size());
  }

  Hint Search(std::int64_t number) const {
    const std::size_t chunk = ChunkOf(number);
    const KIVSlabVector<T*>& items = m_chunks[chunk].items;
    const auto isBefore = [&](std::size_t at) { return Order::Of(*items[at]) < number; };
    return {chunk, SearchAround(GuessIn(chunk, number), items.size() - 1, isBefore)};
  }

  // Comparing addresses reads the chunk, and not the items. What was added last is often the next
  // to go, and lies near the guess even when the numbers before it are far below.
  Hint Locate(const T& item) const {
    if (&item == Last()) return {m_chunks.size() - 1, m_chunks.back().items.size() - 1};
    const std::size_t chunk = ChunkOf(Order::Of(item));
    const KIVSlabVector<T*>& items = m_chunks[chunk].items;
    const std::size_t guess = GuessIn(chunk, Order::Of(item));
    for (std::size_t reach = 0;; ++reach) {
      const std::size_t below = guess - reach, above = guess + reach;
      if (reach <= guess && items[below] == &item) return {chunk, below};
      if (above < items.size() && items[above] == &item) return {chunk, above};
    }
  }

  Hint Locate(int index) const {
    if (std::size_t(index) < m_chunks.front().items.size()) return {0, std::size_t(index)};
    BuildTree();
    std::size_t chunk = 0;
    for (std::size_t step = std::bit_floor(m_tree.size()); step > 0; step /= 2) {
      if (chunk + step > m_tree.size() || m_tree[chunk + step - 1] > index) continue;
      chunk += step;
      index -= m_tree[chunk - 1];
    }
    return {chunk, std::size_t(index)};
  }

  void Append(T& item) {
    if (m_chunks.empty() || m_chunks.back().items.size() == kChunkSize) {
      m_chunks.emplace_back();
      if (m_size) m_chunks.back().items.reserve(kChunkSize);
      if (!m_tree.empty()) ExtendTree();
    }
    Chunk& last = m_chunks.back();
    last.items.push_back(&item);
    last.lastNumber = Order::Of(item);
    Count(m_chunks.size() - 1, 1);
  }

  void Split(std::size_t index) {
    Chunk& full = m_chunks[index];
    const auto middle = full.items.begin() + kChunkSize / 2;
    Chunk upper{full.lastNumber, {middle, full.items.end()}};
    full.items.erase(middle, full.items.end());
    full.lastNumber = Order::Of(*full.items.back());
    m_chunks.insert(m_chunks.begin() + index + 1, std::move(upper));
    m_tree.clear();
  }

  /// Makes room for a number at the index: gives items around it new numbers, evenly spaced. Takes
  /// in more and more items until there is room enough between their numbers.
  void SpreadAround(int index) {
    int first = index - 1;
    int last = index;
    const auto gap = [&] {
      return last == m_size - 1 ? kGap : (NumberAt(last) - NumberAt(first)) / (last - first);
    };
    for (int reach = 1; last < m_size - 1 && gap() < kLeastGap * reach; reach *= 2) {
      first = std::max(first - reach, 0);
      last = std::min(last + reach, m_size - 1);
    }
    const std::int64_t step = gap();
    std::int64_t number = NumberAt(first);
    for (int i = first + 1; i <= last; ++i) {
      const Hint at = Locate(i);
      Chunk& chunk = m_chunks[at.chunk];
      Order::Set(*chunk.items[at.offset], number += step);
      chunk.lastNumber = Order::Of(*chunk.items.back());
    }
  }

  void Count(std::size_t chunk, int change) {
    m_size += change;
    for (std::size_t node = chunk; node < m_tree.size(); node |= node + 1) m_tree[node] += change;
  }

  void ExtendTree() const {
    const std::size_t node = m_tree.size();
    int sum = int(m_chunks[node].items.size());
    for (std::size_t bit = 1; node & bit; bit *= 2) sum += m_tree[node - bit];
    m_tree.push_back(sum);
  }

  void BuildTree() const {
    while (m_tree.size() < m_chunks.size()) ExtendTree();
  }

  KIVSlabVector<Chunk> m_chunks;
  mutable KIVSlabVector<int> m_tree;  // Empty until an index is asked for, and after a split.
  int m_size = 0;
};

/// Borrowed items in the order of a distinct number that each carries, `Order::Of(item)`. With an
/// `Order` that can also `Set` the number, it serves as a list: InsertAt chooses the number.
///
/// Most have one item, as a component that one place shows. That one takes no memory of its own,
/// and a walk over a million of them finds it in one step.
template <class T, class Order>
class Sequence : public KIVSlabAllocated {
 public:
  using Hint = typename LongSequence<T, Order>::Hint;

  int Size() const { return m_long ? m_long->Size() : m_only != nullptr; }
  bool IsEmpty() const { return Size() == 0; }
  T* Last() const { return m_long ? m_long->Last() : m_only; }

  /// `visit` must not change the sequence.
  template <class Visit>
  void ForEach(const Visit& visit) const {
    if (m_long) return m_long->ForEach(visit);
    if (m_only) visit(*m_only);
  }

  /// Whether an item passes the test, which must not change the sequence. Looks at both ends first.
  template <class Test>
  bool HasAny(const Test& test) const {
    return m_long ? m_long->HasAny(test) : m_only && test(std::as_const(*m_only));
  }

  /// The first item whose number is at least `number`; null when there is none. A walk that passes
  /// the same hint to each call takes constant time for a step, even if the sequence changes
  /// between two steps.
  T* From(std::int64_t number, Hint& hint) const {
    if (m_long) return m_long->From(number, hint);
    return m_only && Order::Of(*m_only) >= number ? m_only : nullptr;
  }

  T* Find(std::int64_t number) const {
    if (m_long) return m_long->Find(number);
    return m_only && Order::Of(*m_only) == number ? m_only : nullptr;
  }

  /// The item at the index, from 0, which must exist.
  T& At(int index) const { return m_long ? m_long->At(index) : *m_only; }

  /// The index of the item, from 0. The item must be in the sequence.
  int IndexOf(const T& item) const { return m_long ? m_long->IndexOf(item) : 0; }

  void Insert(T& item) {
    if (!m_only && !m_long) {
      m_only = &item;
    } else {
      Lengthen().Insert(item);
    }
  }

  /// Takes out the item, which must be in the sequence.
  void Erase(const T& item) {
    if (m_long) return m_long->Erase(item);
    m_only = nullptr;
  }

  /// Inserts the item at the index, 0 to Size(), and gives it a number that fits there.
  void InsertAt(int index, T& item) {
    if (IsEmpty()) {
      Order::Set(item, 0);
      return Insert(item);
    }
    Lengthen().InsertAt(index, item);
  }

 private:
  LongSequence<T, Order>& Lengthen() {
    if (!m_long) {
      auto longer = std::make_unique<LongSequence<T, Order>>();
      longer->Insert(*m_only);  // which may find no memory
      m_long = std::move(longer);
      m_only = nullptr;
    }
    return *m_long;
  }

  T* m_only = nullptr;  // Null as soon as there is a long one.
  std::unique_ptr<LongSequence<T, Order>> m_long;
};

/// The order of lists, whose items have a member `place`.
struct ByPlace {
  static std::int64_t Of(const auto& item) { return item.place; }
  static void Set(auto& item, std::int64_t place) { item.place = place; }
};

}  // namespace kiv_feature
