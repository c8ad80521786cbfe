#pragma once

#include "platform/system/KIVBasicTypes.h"
#include "platform/system/KIVUnicodeString.h"

/// The message of this key in the catalog "PRDWorkshop"; empty when there is none.
KIVUnicodeString PrdGetSearchMsg(const KIVString& key);
