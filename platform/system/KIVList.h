#pragma once

#include <initializer_list>
#include <utility>

#include "platform/system/KIVAssert.h"
#include "platform/system/KIVBasicTypes.h"
#include "platform/system/KIVHashIndex.h"
#include "platform/system/KIVSlabs.h"

/// A list of values, counted from 1. Handles in it keep their reference and compare by component.
/// A position outside the list is a fatal error unless an operation says otherwise.
/// The list may grow while it is walked by position, but not inside a range-for.
template <class T>
class KIVListVal {
 public:
  using value_type = T;
  using iterator = T*;
  using const_iterator = const T*;

  KIVListVal() = default;
  explicit KIVListVal(int capacity) { Reserve(capacity); }
  KIVListVal(std::initializer_list<T> values) : m_items(values) {}

  int Size() const { return static_cast<int>(m_items.size()); }
  bool IsEmpty() const { return m_items.empty(); }
  void Reserve(int capacity) { m_items.reserve(capacity > 0 ? capacity : 0); }

  T* begin() { return m_items.data(); }
  T* end() { return m_items.data() + m_items.size(); }
  const T* begin() const { return m_items.data(); }
  const T* end() const { return m_items.data() + m_items.size(); }
  std::size_t size() const { return m_items.size(); }
  bool empty() const { return m_items.empty(); }

  T& operator[](int position) { return m_items[IndexOf(position)]; }
  const T& operator[](int position) const { return m_items[IndexOf(position)]; }
  bool operator==(const KIVListVal& other) const { return m_items == other.m_items; }

  void Append(const T& value) { m_items.push_back(value); }
  void Append(T&& value) { m_items.push_back(std::move(value)); }
  void Append(const KIVListVal& other) {
    for (std::size_t i = 0, count = other.size(); i < count; ++i) Append(other.m_items[i]);
  }

  /// Inserts a value at a position, which may be Size() + 1.
  void Insert(int position, const T& value) {
    KIV_ASSERT(position >= 1 && position <= Size() + 1);
    m_items.insert(m_items.begin() + (position - 1), value);
  }

  /// First position of the value, 0 when it is absent. Linear: inside a walk keep a hash set.
  int Locate(const T& value, int from = 1) const {
    for (int position = from < 1 ? 1 : from; position <= Size(); ++position) {
      if (m_items[position - 1] == value) return position;
    }
    return 0;
  }

  /// Removes the value at a position; does nothing when there is no such position.
  void RemovePosition(int position) {
    if (!Has(position)) return;
    // The value is destroyed after it was taken out, since its destructor may use this list.
    [[maybe_unused]] const T removed = std::move(m_items[position - 1]);
    m_items.erase(m_items.begin() + (position - 1));
  }

  /// Removes the first equal value and returns the position it had, 0 when there is none.
  int RemoveValue(const T& value) {
    const int position = Locate(value);
    RemovePosition(position);
    return position;
  }

  void RemoveAll() { Items().swap(m_items); }

  /// Moves the value at `from` to the position `to`; the others keep their order.
  void Move(int from, int to) {
    KIV_ASSERT(Has(from) && Has(to));
    for (const int step = from < to ? 1 : -1; from != to; from += step) Swap(from, from + step);
  }

  void Swap(int a, int b) { std::swap((*this)[a], (*this)[b]); }

  /// Of equal values, keeps the first. The order stays. Linear time.
  void RemoveDuplicates() {
    if (m_items.size() < 2) return;
    KIVListVal kept;
    KIVHashIndex index;
    for (T& value : m_items) {
      if (kept.Contains(index, value)) continue;
      index.Append(std::hash<T>()(value));
      kept.Append(std::move(value));
    }
    m_items.swap(kept.m_items);
  }

  /// `out` becomes the values of `a` that are also in `b`, in the order of `a`. Linear time.
  static void Intersection(const KIVListVal& a, const KIVListVal& b, KIVListVal& out) {
    KIVHashIndex index;
    for (const T& value : b) index.Append(std::hash<T>()(value));
    KIVListVal common;
    for (const T& value : a) {
      if (b.Contains(index, value)) common.Append(value);
    }
    out.m_items.swap(common.m_items);
  }

 private:
  using Items = KIVSlabVector<T>;

  bool Has(int position) const { return position >= 1 && position <= Size(); }

  std::size_t IndexOf(int position) const {
    KIV_ASSERT(position >= 1 && position <= Size());
    return position - 1;
  }

  bool Contains(const KIVHashIndex& index, const T& value) const {
    const auto isEqual = [&](int at) { return m_items[at] == value; };
    return index.Find(std::hash<T>()(value), isEqual) != KIVHashIndex::kNone;
  }

  Items m_items;
};

/// A list of pointers that it does not own, compared by address.
template <class T>
class KIVListPtr : public KIVListVal<T*> {
 public:
  using KIVListVal<T*>::KIVListVal;
};

using KIVRawCollint = KIVListVal<int>;
using KIVRawColldouble = KIVListVal<double>;
using KIVRawCollPV = KIVListPtr<void>;
using KIVListValKIVString = KIVListVal<KIVString>;
