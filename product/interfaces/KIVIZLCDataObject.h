#pragma once

#include "platform/system/KIVBaseUnknown.h"

/// Marks the extension feature in which the data-management side keeps its data about a product.
KIV_INTERFACE(KIVIZLCDataObject, "")
class KIVIZLCDataObject : public virtual KIVBaseUnknown {};
