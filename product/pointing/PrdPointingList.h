#pragma once

#include <unordered_map>

#include "platform/system/KIVBaseUnknown.h"

/// The objects that point at something, in the order in which they were added, each with a number
/// (a depth or a stamp). An object may be added more than once.
///
/// Adding, removing and finding take O(log n), so that any number of links can point at one target.
class PrdPointingList {
 public:
  int Size() const { return m_size; }

  /// The object must not be null.
  void Append(const KIVBaseUnknown* object, int number);

  /// Removes every entry of the object; false when it had none.
  bool Remove(const KIVBaseUnknown* object);

  void Clear();

  /// The position, from 1, of the object's last entry; 0 when it has none.
  int Find(const KIVBaseUnknown* object) const;

  /// The position must be 1 to Size().
  const KIVBaseUnknown_var& ObjectAt(int position) const {
    return m_slots[SlotAt(position)].object;
  }
  int& NumberAt(int position) { return m_slots[SlotAt(position)].number; }

  /// New lists, parallel to each other; null when there is no entry.
  KIVListValKIVBaseUnknown_var* NewListOfObjects() const;
  KIVRawCollint* NewListOfNumbers() const;

 private:
  static constexpr int kNone = -1;

  /// A removed entry leaves its slot empty. The empty slots are removed when they are more than
  /// half of all.
  struct Slot {
    KIVBaseUnknown_var object;
    int number = 0;
    int earlier = kNone;  // The slot of the same object's previous entry.
    int count = 0;        // Node of a binary indexed tree over the slots in use.
  };

  int CountInFirst(int slots) const;
  int SlotAt(int position) const;
  void Compact();

  using SlotOf = std::unordered_map<const KIVBaseUnknown*, int, std::hash<const KIVBaseUnknown*>,
                                    std::equal_to<const KIVBaseUnknown*>,
                                    KIVSlabAllocator<std::pair<const KIVBaseUnknown* const, int>>>;

  KIVSlabVector<Slot> m_slots;
  SlotOf m_lastSlotOf;
  int m_size = 0;
};
