#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVIContainer;

/// Builds products for the models of a legacy multi-model file.
HRESULT PrdImportLegacySession(KIVIContainer* container, KIVIProduct* father,
                               const KIVUnicodeString& path, KIVBaseUnknown*& topProduct);
