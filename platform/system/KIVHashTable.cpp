#include "platform/system/KIVHashTable.h"

unsigned KIVSimpleHashIt(void* element) {
  const std::uint64_t address = reinterpret_cast<std::uintptr_t>(element);
  return static_cast<unsigned>(address ^ (address >> 32));
}

int KIVSimpleHashCompare(void* a, void* b) { return a != b; }
