#pragma once

#include <cstddef>

/// How often the program has asked the heap so far. Blocks of slabs, of which each request of a
/// code extension borrows one, are counted by KIVSlabs::BlocksTaken.
std::size_t AllocationCount();

/// The memory in use now, on the heap and in slabs.
std::size_t HeapBytes();
