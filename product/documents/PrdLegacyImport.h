#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVIContainer;

/// Makes a reference in `container`, named after a legacy session file, with a component for each
/// placement of a model. When the container has a product of this part number, that product is the
/// answer, and the file is not read. The caller releases `topProduct`; `father` has no effect.
/// E_FAIL without a KIVLegacyReader, and for a file that it cannot open. Damaged elements are
/// skipped.
HRESULT PrdImportLegacySession(KIVIContainer* container, KIVIProduct* father,
                               const KIVUnicodeString& path, KIVBaseUnknown*& topProduct);
