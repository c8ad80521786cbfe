#pragma once

#include <unordered_set>

#include "product/interfaces/KIVPrdForward.h"

/// The references of the active components at every level, as far as they are within reach. Costs
/// by what is stored and what has been looked at, not by the size of the expanded tree.
std::unordered_set<KIVIProduct_var> PrdReferencesBelow(const KIVIProduct_var& top);
