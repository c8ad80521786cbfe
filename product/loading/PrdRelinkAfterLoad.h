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

/// The same for references whose documents are about to leave, and with them the targets at which
/// objects are registered. Run the answer afterwards: these move to what is left of their paths.
std::function<void()> PrdRelinkAfterUnload(std::vector<KIVIProduct_var> references);

/// Runs `work`, and relinks once at its end for all that it has loaded.
void PrdRelinkOnceAfter(const std::function<void()>& work);
