#pragma once

// Links, connections, publications and contextual inputs register with their targets at the end of
// the open that brings them. A target that is loaded later, or for a second time, knows nothing of
// them: they would miss its changes, and a rename would leave their paths stale.

#include <functional>
#include <vector>

#include "product/interfaces/KIVPrdForward.h"

/// Lets all that has a path to these references, from the documents above them, register again.
/// Loads nothing.
void PrdRelinkAfterLoad(const std::vector<KIVIProduct_var>& references);

/// For references whose documents are about to leave. Run the answer when they have left: it lets
/// all that was registered with targets there move to what is left of its path.
std::function<void()> PrdRelinkAfterUnload(std::vector<KIVIProduct_var> references);

/// Runs `work`, and relinks once at its end for all that it has loaded.
void PrdRelinkOnceAfter(const std::function<void()>& work);
