#pragma once

#include <deque>

#include "platform/system/KIVSlabs.h"

/// For a list that may grow to millions. A vector would move to fresh memory at each doubling, and
/// keep up to half of it unused.
template <class T>
using KIVSlabDeque = std::deque<T, KIVSlabAllocator<T>>;
