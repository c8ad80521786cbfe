#pragma once

#include "platform/system/KIVUnicodeString.h"
#include "product/interfaces/KIVPrdForward.h"

/// The text of a product's node. Unless the user has given a format (KIVPrdSettingsServices):
///
///     Pump                        a reference
///     Pump (Pump.1)               an instance
///     Pump.1 [Pump.KIVProduct]    an instance whose reference is out of reach; its part number
///                                 in place of the file, where it remembers one
KIVUnicodeString PrdNodeText(const KIVIProduct_var& product);
