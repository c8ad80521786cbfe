#pragma once

#include <cstddef>

#include "platform/system/KIVBasicTypes.h"

/// Lets a step of the user end whole when the memory runs out in its midst. The outermost scope of
/// this kind lays memory aside: 64 MB of addresses that nobody writes to, so they take nothing but
/// their share of a limit, where there is one. When the system then refuses an allocation on this
/// thread, and the std::new_handler of the program has nothing to give either, the allocation gets
/// a part of the reserve. What is under way can so be finished, or taken back. Nothing else begins
/// until the reserve is whole again: no step, no further change within one, and no further part of
/// an open.
///
/// Only the application thread may use this class. While no scope is open, the library has no hand
/// in how the program deals with a lack of memory.
class KIVMemoryReserve {
 public:
  KIVMemoryReserve();
  ~KIVMemoryReserve();
  KIVMemoryReserve(const KIVMemoryReserve&) = delete;
  KIVMemoryReserve& operator=(const KIVMemoryReserve&) = delete;

  /// What can wait asks this before it begins. A save and a close go on in any case. An undo tells
  /// how many changes it takes back; a step that is still growing calls Require.
  bool IsWhole(std::size_t changes = 0) const;
  /// For long work, at points where all is whole: throws std::bad_alloc unless the reserve is, and
  /// large enough to take back so many changes.
  static void Require(std::size_t changes = 0);
  /// Whether Require has thrown since the outermost scope began. Somebody may have caught that, and
  /// gone on with half of his work done.
  static bool HasRefused();

  /// Gives a part to the system, for libraries whose allocations ask no std::new_handler. False
  /// when there is none, or no scope on this thread.
  static bool Give();
};

/// For a step that was refused or taken back because the memory is used up: sets the last error,
/// for the user, and returns E_OUTOFMEMORY.
HRESULT KIVRefuseForMemory();
