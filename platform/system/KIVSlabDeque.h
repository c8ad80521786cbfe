#pragma once

#include <deque>

#include "platform/system/KIVSlabs.h"

/// A list that may grow to millions of elements. A vector would move to new memory at each
/// doubling, and keep up to half of it unused.
template <class T>
using KIVSlabDeque = std::deque<T, KIVSlabAllocator<T>>;
