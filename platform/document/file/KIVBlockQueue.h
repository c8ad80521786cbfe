#pragma once

#include <utility>

#include "platform/document/file/KIVFileRows.h"
#include "platform/system/KIVSlabDeque.h"

/// The blocks of a file between their reading and their decoding. They lie in memory from KIVSlabs.
/// Take gives that back, and the features that are made from the block use it again: an open
/// touches no more pages than the document keeps.
class KIVBlockQueue {
 public:
  bool IsEmpty() const { return m_heads.empty(); }

  void Put(const KIVBlockRow& block) {
    m_heads.emplace_back(block.no, block.features.size());
    m_bytes.insert(m_bytes.end(), block.features.begin(), block.features.end());
  }

  /// The oldest one, which must be there.
  KIVBlockRow Take() {
    const auto [no, size] = m_heads.front();
    KIVBlockRow block{no, {m_bytes.begin(), m_bytes.begin() + size}};
    m_heads.pop_front();
    m_bytes.erase(m_bytes.begin(), m_bytes.begin() + size);
    return block;
  }

 private:
  KIVSlabDeque<std::pair<std::int64_t, std::size_t>> m_heads;  // Number and size.
  KIVSlabDeque<unsigned char> m_bytes;
};
