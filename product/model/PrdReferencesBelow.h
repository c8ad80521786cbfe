#pragma once

#include <unordered_set>

#include "product/interfaces/KIVPrdForward.h"

/// The references of all active components at every level, as far as they are loaded. Each
/// reference is visited once, however often it is used.
std::unordered_set<KIVIProduct_var> PrdReferencesBelow(const KIVIProduct_var& top);
