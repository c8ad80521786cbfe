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

/// Whether the file keeps the feature. It keeps a copy as soon as that, or anything below it, has a
/// value of its own or is pointed at there.
bool PrdIsStored(KIVISpecObject* feature);

/// The components that answer the interface, the inactive ones too.
KIVListValKIVBaseUnknown_var PrdAllComponentsOf(const KIVIPrdGhost_var& father,
                                                const char* interfaceName = "KIVIProduct");

/// The document of the product's reference, when that is loaded.
KIVDocument* PrdReferenceDocumentOf(const KIVIProduct_var& product);

/// The feature at the end of the chain of references: KIVPrdObjectServices::GetReferenceObject.
KIVISpecObject_var PrdReferenceObjectOf(KIVBaseUnknown* feature);

/// Whether exactly so many entries point at something, loaded or not. What is removed leaves a gap.
bool PrdHoldsExactly(int count, const KIVISpecAttrAccess_var& owner, KIVISpecAttrKey* list);

/// The publication of that name, and what it stands for.
KIVISpecObject_var PrdFindPublication(const KIVIPrdObjectPublisher_var& publisher,
                                      const KIVUnicodeString& name);
KIVBaseUnknown_var PrdPublishedObject(const KIVIPrdObjectPublisher_var& publisher,
                                      const KIVUnicodeString& name);

/// The product that publishes it; empty for an empty handle.
KIVIPrdObjectPublisher_var PrdPublisherOf(const KIVIPrdPublication_var& publication);

/// Whether the document is kept in an environment of that kind, such as "TORVEL5".
bool PrdIsKeptIn(const KIVDocument* document, const char* environment);
