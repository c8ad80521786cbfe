#pragma once

#include <cstddef>

/// How often the program has called operator new so far.
std::size_t AllocationCount();
