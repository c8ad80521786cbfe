#pragma once

#include <initializer_list>
#include <vector>

#include "platform/system/KIVUnicodeString.h"

/// A row of values, counted from 0, that grows when it is written beyond its end.
template <class T>
class KIVSequence {
 public:
  using value_type = T;
  using iterator = T*;
  using const_iterator = const T*;

  KIVSequence() = default;
  KIVSequence(std::initializer_list<T> values) : m_items(values) {}
  KIVSequence(const T* values, int count) : m_items(values, values + (count > 0 ? count : 0)) {}

  int length() const { return static_cast<int>(m_items.size()); }
  /// Sets the length: cuts the sequence, or adds default values.
  void length(int count) { m_items.resize(count > 0 ? count : 0); }

  T& operator[](int index) {
    KIV_ASSERT(index >= 0);
    if (index >= length()) m_items.resize(std::size_t(index) + 1);
    return m_items[index];
  }
  /// An index outside the sequence is a fatal error.
  const T& operator[](int index) const {
    KIV_ASSERT(index >= 0 && index < length());
    return m_items[index];
  }
  bool operator==(const KIVSequence& other) const { return m_items == other.m_items; }

  void Append(const T& value) { m_items.push_back(value); }
  /// Appends values, which must not lie in this sequence.
  void Append(const T* values, int count) {
    if (count > 0) m_items.insert(m_items.end(), values, values + count);
  }

  T* data() { return m_items.data(); }
  T* begin() { return data(); }
  T* end() { return data() + size(); }
  const T* data() const { return m_items.data(); }
  const T* begin() const { return data(); }
  const T* end() const { return data() + size(); }
  std::size_t size() const { return m_items.size(); }
  bool empty() const { return m_items.empty(); }

 private:
  std::vector<T> m_items;
};

/// Bytes of stored links, identifiers and streams. Only the code that made them knows what they
/// mean.
using _SEQUENCE_octet = KIVSequence<unsigned char>;
using _SEQUENCE_string = KIVSequence<KIVString>;

/// The bytes as characters; valid until the sequence changes or ends.
inline std::string_view KIVViewOf(const _SEQUENCE_octet& bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

inline _SEQUENCE_octet KIVBytesOf(std::string_view characters) {
  return {reinterpret_cast<const unsigned char*>(characters.data()), int(characters.size())};
}

/// Reads the bytes as UTF-8.
KIVUnicodeString SequenceToUnicode(const _SEQUENCE_octet& bytes);

template <>
struct std::hash<_SEQUENCE_octet> {
  std::size_t operator()(const _SEQUENCE_octet& bytes) const noexcept {
    return std::hash<std::string_view>()(KIVViewOf(bytes));
  }
};
