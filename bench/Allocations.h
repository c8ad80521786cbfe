#pragma once

#include <cstddef>

/// How often the program has taken memory so far, from the heap or from a slab.
std::size_t AllocationCount();

/// The memory in use now, on the heap and in slabs.
std::size_t HeapBytes();
