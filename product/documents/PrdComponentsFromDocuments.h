#pragma once

// References and components for documents that are named, but need not be loaded. Most of them are
// operations of KIVPrdServices.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVIDocId)

/// The root product of the identified document when that is open (S_FALSE), else what the extractor
/// for its file type makes of it in `container` (S_OK). An unknown type is changed to "*".
HRESULT ExtractProductFromDocId(KIVIDocId* id, KIVUnicodeString& fileType, KIVIContainer* container,
                                KIVIProduct* father, KIVIProduct_var& product);
