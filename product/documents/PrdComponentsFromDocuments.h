#pragma once

// Makes references and components for documents that are given by name and may be closed. Most
// functions here are operations of KIVPrdServices.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVIDocId)

/// Answers the root product of an open document, with S_FALSE. For a closed one, the extractor of
/// its file type (KIVIProductFileSelection) makes a product in `container`, and the code is S_OK. A
/// `fileType` that has no extractor is changed to "*".
HRESULT ExtractProductFromDocId(KIVIDocId* id, KIVUnicodeString& fileType, KIVIContainer* container,
                                KIVIProduct* father, KIVIProduct_var& product);
