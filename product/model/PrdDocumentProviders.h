#pragma once

// New objects of the providers that each product container registers with its document. Each
// function stands beside the class that it makes.

#include "platform/system/KIVBaseUnknown.h"

/// A KIVPrdUpdateProvider (events/), which answers KIVIUpdateProvider.
KIVBaseUnknown_var PrdNewUpdateProvider();

/// A KIVPrdStepAttrProvider (naming/), which answers KIVIParmProvider.
KIVBaseUnknown_var PrdNewStepAttrProvider();
