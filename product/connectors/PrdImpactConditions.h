#pragma once

// Which objects answer KIVIPrdHandleImpactsOnInstance and KIVIPrdHandlePDMObject: 1 for an
// instance, 0 for anything else.

#include "platform/system/KIVBaseUnknown.h"

int KIVEPrdHandleImpactsOnInstance_Condition(KIVBaseUnknown* object);
int KIVEPrdHandlePDMObject_Condition(KIVBaseUnknown* object);
