#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Tells documents from other objects; it has no operations.
KIV_INTERFACE(KIVIADocument, "")
class KIVIADocument : public virtual KIVBaseUnknown {};
