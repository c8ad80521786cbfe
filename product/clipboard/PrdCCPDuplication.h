#pragma once

#include <unordered_set>

#include "platform/document/KIVIContainer.h"
#include "product/interfaces/KIVIProduct.h"

/// Opens a copy of the reference's document as it is in memory, and gives its root the first part
/// number "Copy (n) of …" that is free in the container's document. The copy has no file, and
/// shares the documents that the original points at. The original stays as it is.
///
/// `fileNames` are those in use, collected for the first of several copies; each adds its own.
HRESULT DuplicateProductDocumentThroughFile(const KIVIProduct_var& reference,
                                            KIVIProduct_var& newRoot,
                                            const KIVIContainer_var& container,
                                            std::unordered_set<KIVUnicodeString>& fileNames);
