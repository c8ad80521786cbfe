#pragma once

#include <bit>
#include <cstdint>
#include <span>

namespace kiv_feature {

class Feature;

/// The copies below one father, borrowed, in a hash table by the number of their origin. The object
/// is one word; below most instances there is at most one copy, which needs no table.
class CopyTable {
 public:
  CopyTable() = default;
  ~CopyTable();
  CopyTable(const CopyTable&) = delete;
  CopyTable& operator=(const CopyTable&) = delete;

  bool IsEmpty() const { return m_word == 0; }
  /// The origin of a copy must not change while it is in the table.
  void Insert(Feature& copy);
  void Erase(const Feature& copy);
  /// Makes room for that many copies.
  void Reserve(std::size_t count) {
    if (count <= kLeastCapacity / 2 || (IsTable() && count * 2 <= Table()->capacity)) return;
    Grow(std::bit_ceil(std::uint32_t(count * 2)));
  }

  /// The first copy for which `matches` is true. Asks for all copies whose origin has this number,
  /// and maybe for others.
  template <class Matches>
  Feature* Find(std::uint32_t originNumber, const Matches& matches) const {
    if (!IsTable()) return m_word && matches(*Only()) ? Only() : nullptr;
    const std::span<Feature*> cells = Cells();
    for (std::size_t at = Home(originNumber, cells); cells[at]; at = After(at, cells)) {
      if (matches(*cells[at])) return cells[at];
    }
    return nullptr;
  }

  /// In no particular order. `visit` must not change the table.
  template <class Visit>
  void ForEach(const Visit& visit) const {
    if (m_word && !IsTable()) visit(*Only());
    for (Feature* copy : Cells()) {
      if (copy) visit(*copy);
    }
  }

 private:
  static constexpr std::uint32_t kLeastCapacity = 8;

  /// Followed in memory by its cells; they are probed linearly and at most half full.
  struct Header {
    std::uint32_t capacity;
    std::uint32_t count;
  };

  static std::size_t BytesFor(std::uint32_t capacity) {
    return sizeof(Header) + capacity * sizeof(Feature*);
  }
  bool IsTable() const { return m_word & 1; }
  Feature* Only() const { return reinterpret_cast<Feature*>(m_word); }
  Header* Table() const { return reinterpret_cast<Header*>(m_word - 1); }
  std::span<Feature*> Cells() const {
    if (!IsTable()) return {};
    return {reinterpret_cast<Feature**>(Table() + 1), Table()->capacity};
  }
  static std::size_t Home(std::uint32_t number, std::span<Feature*> cells) {
    return std::uint64_t(number * 0x9E3779B9u) * cells.size() >> 32;
  }
  static std::size_t After(std::size_t at, std::span<Feature*> cells) {
    return (at + 1) & (cells.size() - 1);
  }
  void Grow(std::uint32_t capacity);
  void Put(Feature& copy);

  std::uintptr_t m_word = 0;  // The only copy, or the address of the table plus 1.
};

}  // namespace kiv_feature
