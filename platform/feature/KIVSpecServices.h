#pragma once

// Questions and small operations on one feature.

#include "platform/feature/KIVISpecObject.h"

/// S_OK for a start-up of a catalog, else E_FAIL; a reference product is none.
HRESULT KIVSpecIsAStartUp(KIVISpecObject* feature);
/// S_OK for a feature of a catalog, else E_FAIL.
HRESULT KIVSpecIsInCatalog(KIVISpecObject* feature);
/// The same as KIVISpecObject::SetName.
HRESULT KIVOsmSetName(KIVISpecObject* feature, const KIVUnicodeString& name);

/// Where the feature's value comes from. S_OK: the value is its own; an owned list has elements of
/// its own. S_FALSE: it is inherited or the default. E_FAIL: there is none.
HRESULT KIVSpecIsLocalValue(const KIVBaseUnknown* feature, KIVISpecAttrKey* key);
/// Deletes the feature's own value of the attribute, so that it shows that of its reference again.
/// In an owned attribute, its own elements are deleted, and the copies lose their own values.
HRESULT KIVSpecReset(KIVISpecObject* feature, KIVISpecAttrKey* key);

/// The number of the feature in its document, which save, load and a copy of the file keep. S_OK
/// and 0 for a copy that is not stored; E_FAIL and 0 for a null feature.
HRESULT KIVGetUniqueIdentifier(KIVISpecObject* feature, unsigned int& id);
/// The lowest feature that holds both, at any level; one of the two when that holds the other.
/// Empty when there is none.
KIVISpecObject_var KIVClosestCommonOwner(KIVISpecObject* a, KIVISpecObject* b);

/// Bytes that name the feature, for the log of a crash; the buffer is `new[]`.
HRESULT KIVSpecGetStreamFromFeature(const KIVISpecObject_var& feature, char*& buffer, int& length);
/// The feature that bytes from KIVSpecGetStreamFromFeature name; empty for malformed ones.
KIVISpecObject_var KIVSpecGetFeatureFromStream(const char* buffer, int length);

/// A new feature of the start-up ("KIVOleSite" of "Literals.feat") whose attribute "Path" names a
/// file. Empty on failure.
KIVISpecObject_var KIVCreateOleLinkedObject(const KIVUnicodeString& path, KIVIContainer* container,
                                            const KIVUnicodeString& startUp,
                                            const KIVUnicodeString& catalog, int = 0, int = 0);
