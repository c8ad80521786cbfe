#pragma once

// Registers the providers of a document in the documents that use it.

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// Registers a provider in every document that points at `document`.
void DeclareProvidersToPointingDocuments(const GUID& iid, KIVBaseUnknown* provider,
                                         KIVDocument* document);

/// Registers the provider in the document `pointing`. Does nothing for parts and catalogs, which
/// accept no providers of other documents.
void DeclareProvidersToPointingDocument(const GUID& iid, KIVBaseUnknown* provider,
                                        KIVDocument* unused, KIVDocument* pointing);

/// Appends the providers for the interface `iid` that are registered with the documents that
/// `document` points at.
HRESULT AddPointedProviders(const GUID& iid, KIVDocument* document,
                            KIVListPtrKIVBaseUnknown** providers);
