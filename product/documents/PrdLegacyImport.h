#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVIContainer;

/// Makes a reference in `container`, named after a legacy session file, with a component for each
/// placement of a model. When the container has that part number, that product is the answer and
/// nothing is read. `topProduct` comes with a reference; `father` has no effect. E_FAIL without a
/// KIVLegacyReader and for a file that it cannot open; damaged elements are passed over.
HRESULT PrdImportLegacySession(KIVIContainer* container, KIVIProduct* father,
                               const KIVUnicodeString& path, KIVBaseUnknown*& topProduct);
