/*
 * Counts the requests to the global operator new, passes them on to malloc, and sums the bytes
 * that malloc and the slabs have in use.
 */
#include "bench/Allocations.h"

#include <malloc.h>

#include <cstdlib>
#include <new>

#include "platform/system/KIVSlabs.h"

namespace {
std::size_t allocations = 0;
}  // namespace

std::size_t AllocationCount() { return allocations; }

std::size_t HeapBytes() {
  const struct mallinfo2 heap = mallinfo2();
  return heap.uordblks + heap.hblkhd + KIVSlabs::BytesInUse();
}

void* operator new(std::size_t size) {
  ++allocations;
  // malloc may answer null for zero bytes, which would end in the throw below.
  if (void* const memory = std::malloc(size ? size : 1)) return memory;
  throw std::bad_alloc();
}

void operator delete(void* memory) noexcept { std::free(memory); }

void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
