#pragma once

#include <deque>

#include "platform/system/KIVSlabs.h"

/// For a list that may grow to millions. A vector would move to fresh pages at each doubling, and
/// their first touch costs more than its elements do.
template <class T>
using KIVSlabDeque = std::deque<T, KIVSlabAllocator<T>>;
