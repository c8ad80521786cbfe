#pragma once

#include "product/interfaces/KIVPrdTypes.h"

/// Whether the product's document comes from a data-management system that logs changes of
/// attributes for each occurrence.
bool IsTorvelQ9(const KIVIProduct_var& product);

/// Logs a change for each shown instance that data management knows. E_FAIL when there is none.
HRESULT LogAttModifForTorvelQ9(const KIVIProduct_var& product, const KIVUnicodeString& attribute,
                               KIVPDMModType type);
