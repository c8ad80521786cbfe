#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Whether a product document offers the VRML export: always.
int KIVPrdWRL_Condition(KIVBaseUnknown* object);

/// Whether a product document answers KIVIPDMDocumentIntegration1: while "CrossDocLink" is set.
int KIVProductPDMDocIntegration1PreCond(KIVBaseUnknown* object);
