#pragma once

// What the interfaces answer through an argument or as a raw pointer, as plain values. An empty
// handle or a failure gives an empty answer.

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecAttrKey)
KIV_DECLARE(KIVISpecObject)

bool PrdIsReference(const KIVIProduct_var& product);
KIVUnicodeString PrdInstanceNameOf(const KIVIProduct_var& product);

/// Whether the feature is saved in the file. A copy is saved when it or something below it has a
/// value of its own, or when a stored feature points there.
bool PrdIsStored(const KIVBaseUnknown* feature);

/// The components that answer the interface, with the inactive ones.
KIVListValKIVBaseUnknown_var PrdAllComponentsOf(const KIVIPrdGhost_var& father,
                                                const char* interfaceName = "KIVIProduct");

/// The document of the product's reference, when that is loaded.
KIVDocument* PrdReferenceDocumentOf(const KIVIProduct_var& product);

/// The feature at the end of the chain of references: KIVPrdObjectServices::GetReferenceObject.
KIVISpecObject_var PrdReferenceObjectOf(KIVBaseUnknown* feature);

/// Whether exactly `count` entries of the list point at something, loaded or not. A removed feature
/// leaves an empty entry.
bool PrdHoldsExactly(int count, const KIVISpecAttrAccess_var& owner, KIVISpecAttrKey* list);

/// The publication of this name, and the object that it publishes.
KIVISpecObject_var PrdFindPublication(const KIVIPrdObjectPublisher_var& publisher,
                                      const KIVUnicodeString& name);
KIVBaseUnknown_var PrdPublishedObject(const KIVIPrdObjectPublisher_var& publisher,
                                      const KIVUnicodeString& name);

/// The product that has the publication; empty for an empty handle.
KIVIPrdObjectPublisher_var PrdPublisherOf(const KIVIPrdPublication_var& publication);

/// Whether the document comes from an environment of this kind, such as "TORVEL5".
bool PrdIsKeptIn(const KIVDocument* document, const char* environment);
