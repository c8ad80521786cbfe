#pragma once

#include "product/interfaces/KIVPrdTypes.h"

/// Whether the product's document comes from the data-management system that wants the changes of
/// attributes logged on each occurrence.
bool IsTorvelQ9(const KIVIProduct_var& product);

/// Logs a change for each shown instance that the system knows; E_FAIL when there is none.
HRESULT LogAttModifForTorvelQ9(const KIVIProduct_var& product, const KIVUnicodeString& attribute,
                               KIVPDMModType type);
