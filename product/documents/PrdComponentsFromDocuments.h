#pragma once

// Makes references and components for documents that are given by name and may be closed. Most
// functions here are operations of KIVPrdServices.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVIDocId)

/// The root product of the document, when that is open (S_FALSE). Otherwise the product that the
/// extractor for its file type makes in `container` (S_OK). A file type that no extractor has is
/// changed to "*".
HRESULT ExtractProductFromDocId(KIVIDocId* id, KIVUnicodeString& fileType, KIVIContainer* container,
                                KIVIProduct* father, KIVIProduct_var& product);
