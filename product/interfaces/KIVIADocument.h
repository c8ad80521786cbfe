#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Marks a document.
KIV_INTERFACE(KIVIADocument, "")
class KIVIADocument : public virtual KIVBaseUnknown {};
