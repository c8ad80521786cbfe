#pragma once

#include "product/interfaces/KIVPrdForward.h"

/// Whether a replace may give this component up for a new one. Fails with the error
/// "ProductERR_888" when data that the data-management side keeps on it would be lost.
HRESULT PrdCheckExchange(const KIVIProduct_var& component);
