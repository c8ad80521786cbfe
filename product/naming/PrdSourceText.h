#pragma once

#include "product/interfaces/KIVPrdTypes.h"

/// Where a product comes from, as the user reads it: "Made". Empty for a value that is no source.
KIVUnicodeString PrdSourceText(KivProductSource source);
