#pragma once

// Shares providers between a document and the documents that use it.

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// Registers a provider in every document that points at `document`.
void DeclareProvidersToPointingDocuments(const GUID& iid, KIVBaseUnknown* provider,
                                         KIVDocument* document);

/// The same in one document; parts and catalogs take none.
void DeclareProvidersToPointingDocument(const GUID& iid, KIVBaseUnknown* provider,
                                        KIVDocument* unused, KIVDocument* pointing);

/// Appends the providers of the documents that `document` points at.
HRESULT AddPointedProviders(const GUID& iid, KIVDocument* document,
                            KIVListPtrKIVBaseUnknown** providers);
