#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <limits>
#include <type_traits>

/// dynamic_cast, for code that runs once for each component of a large model. Through a virtual
/// base that takes hundreds of steps, and most of all when it fails. But objects with one virtual
/// table all give one answer, so the latest answers are kept.
template <class To, class From>
To* KIVDownCast(From* object) {
  constexpr std::ptrdiff_t kNone = std::numeric_limits<std::ptrdiff_t>::min();
  struct Answer {
    std::uint64_t virtualTable;
    std::ptrdiff_t distance;
  };
  static constinit Answer answers[16]{};

  if (!object) return nullptr;
  char* const address = const_cast<char*>(reinterpret_cast<const char*>(object));
  std::uintptr_t virtualTable;
  std::memcpy(&virtualTable, address, sizeof virtualTable);
  Answer& answer = answers[virtualTable * 0x9E3779B97F4A7C15ull >> 60];
  if (answer.virtualTable != virtualTable) [[unlikely]] {
    const char* const found = reinterpret_cast<const char*>(dynamic_cast<To*>(object));
    answer = {virtualTable, found ? found - address : kNone};
  }
  return answer.distance == kNone ? nullptr : reinterpret_cast<To*>(address + answer.distance);
}

/// KIVDownCast for a reference. Throws std::bad_cast for an object of another class.
template <class To, class From>
requires std::is_class_v<From> To& KIVDownCast(From& object) {
  To* const found = KIVDownCast<To>(&object);
  return found ? *found : dynamic_cast<To&>(object);
}
