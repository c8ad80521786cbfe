#pragma once

// Makes the providers that each product document registers. Each function stands in the source of
// the class that it makes.

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVIProviders)

/// A KIVPrdUpdateProvider (update/), which answers KIVIUpdateProvider.
KIVBaseUnknown_var PrdNewUpdateProvider();

/// A KIVPrdStepAttrProvider (naming/), which answers KIVIParmProvider.
KIVBaseUnknown_var PrdNewStepAttrProvider();

/// A KIVPrdGhostParmProvider (loading/), which answers KIVIParmProvider.
KIVBaseUnknown_var PrdNewGhostParmProvider();

/// A KIVPrd3DClusterProvider (view/), which answers KIVI3DVisuProvider.
KIVBaseUnknown_var PrdNew3DClusterProvider();

/// The session's KIVPrdCCPLocalDataProvider (clipboard/), which answers KIVIPrdCCPProvider.
KIVBaseUnknown_var PrdCopyDataProvider();

/// Registers the providers of the nodes that every product has in the tree (tree/).
void PrdAddNavigateProviders(const KIVIProviders_var& providers);
