#pragma once

// Links, connections, publications and inputs register with their targets at the end of the open
// that loads them. When a target is loaded later, or again, they are not registered there. They
// would miss its changes and renames. These functions register them.

#include <functional>
#include <vector>

#include "product/interfaces/KIVPrdForward.h"

/// Registers all objects again that lie in documents above these references and have paths to them.
/// Loads nothing.
void PrdRelinkAfterLoad(const std::vector<KIVIProduct_var>& references);

/// Call it before the documents of these references are closed, and run the function that it
/// answers afterwards. Objects that were registered in these documents then register where their
/// paths end now.
std::function<void()> PrdRelinkAfterUnload(std::vector<KIVIProduct_var> references);

/// Runs `work`. Then calls PrdRelinkAfterLoad once for all references that it has loaded.
void PrdRelinkOnceAfter(const std::function<void()>& work);
