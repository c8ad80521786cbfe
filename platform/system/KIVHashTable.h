#pragma once

#include <vector>

#include "platform/system/KIVHashIndex.h"
#include "platform/system/KIVUnicodeString.h"

/// A set of pointers, whose objects it does not own. Grows by itself; allocates nothing until the
/// first element comes.
template <class T>
class KIVHashTable {
 public:
  using HashFunction = unsigned (*)(T*);
  using CompareFunction = int (*)(T*, T*);  ///< 0: the same; anything else: different.

  /// Without functions, elements are told apart by address.
  KIVHashTable() = default;
  KIVHashTable(HashFunction hash, CompareFunction compare, int /*expectedSize*/ = 0)
      : m_hash(hash), m_compare(compare) {}

  /// Adds an element and returns 1. Returns 0 when the element is null, or an equal one is in the
  /// table, which stays.
  int Insert(T* element) {
    if (!element || Find(element) != KIVHashIndex::kNone) return 0;
    m_index.Append(HashOf(element));
    m_elements.push_back(element);
    return 1;
  }

  /// The element of the table that equals the given one, or null.
  T* Locate(T* element) const { return Get(Find(element)); }

  /// Takes out the element that equals the given one, and returns it; null when there is none.
  T* Remove(T* element) {
    const int at = Find(element);
    if (at == KIVHashIndex::kNone) return nullptr;
    T* const held = m_elements[at];
    m_index.Remove(at);
    m_elements[at] = m_elements.back();
    m_elements.pop_back();
    return held;
  }

  void RemoveAll() {
    m_index.Clear();
    m_elements.clear();
  }

  int Size() const { return m_index.Size(); }
  /// The element at an index from 0; null outside the table. The order is that of insertion, until
  /// an element is removed.
  T* Get(int index) const { return index >= 0 && index < Size() ? m_elements[index] : nullptr; }
  T* const* begin() const { return m_elements.data(); }
  T* const* end() const { return m_elements.data() + m_elements.size(); }

 private:
  std::size_t HashOf(T* element) const {
    return m_hash ? m_hash(element) : reinterpret_cast<std::size_t>(element);
  }

  int Find(T* element) const {
    if (!element) return KIVHashIndex::kNone;
    return m_index.Find(HashOf(element), [&](int at) {
      return m_compare ? m_compare(m_elements[at], element) == 0 : m_elements[at] == element;
    });
  }

  HashFunction m_hash = nullptr;
  CompareFunction m_compare = nullptr;
  KIVHashIndex m_index;
  KIVSlabVector<T*> m_elements;
};

using KIVSysSimpleHashTable = KIVHashTable<void>;

/// Hash and comparison by address.
unsigned KIVSimpleHashIt(void* element);
int KIVSimpleHashCompare(void* a, void* b);

/// A map from texts to pointers, whose objects it does not own.
template <class T>
class KIVHashDico {
 public:
  KIVHashDico() = default;
  explicit KIVHashDico(int expectedSize) : m_expectedSize(expectedSize) {}

  /// Adds an element and returns 1. Returns 0 when the key is in the table; it keeps its element.
  int Insert(const KIVUnicodeString& key, T* element) {
    if (Find(key) != KIVHashIndex::kNone) return 0;
    m_index.Append(key.Hash());
    m_entries.push_back({key, element});
    return 1;
  }

  T* Locate(const KIVUnicodeString& key) const {
    const int at = Find(key);
    return at == KIVHashIndex::kNone ? nullptr : m_entries[at].element;
  }

  /// Takes out the element with this key and returns it; null when there is none.
  T* Remove(const KIVUnicodeString& key) {
    const int at = Find(key);
    if (at == KIVHashIndex::kNone) return nullptr;
    T* const held = m_entries[at].element;
    m_index.Remove(at);
    m_entries[at] = m_entries.back();
    m_entries.pop_back();
    return held;
  }

  void RemoveAll() {
    m_index.Clear();
    m_entries.clear();
  }

  int Size() const { return m_index.Size(); }

  /// The element at an index from 0, and its key; null outside the table. The order is that of
  /// insertion, until an element is removed.
  T* Get(int index, KIVUnicodeString& key) const {
    if (index < 0 || index >= Size()) return nullptr;
    key = m_entries[index].key;
    return m_entries[index].element;
  }

  /// The size that the table was made for. It is no limit.
  int GetCapacity() const { return m_expectedSize; }

 private:
  struct Entry {
    KIVUnicodeString key;
    T* element;
  };

  int Find(const KIVUnicodeString& key) const {
    return m_index.Find(key.Hash(), [&](int at) { return m_entries[at].key == key; });
  }

  int m_expectedSize = 0;
  KIVHashIndex m_index;
  std::vector<Entry> m_entries;
};
