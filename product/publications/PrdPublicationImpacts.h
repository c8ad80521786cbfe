#pragma once

// Finds the objects whose paths lead through a product, and mends the paths after a change.
//
// The lists are parallel and made on demand: the pointing objects; the level of the product in each
// one's path; the object among whose inverse links each was found, or the product at which it
// waits for a name.

#include "product/interfaces/KIVPrdForward.h"

class KIVISpecObject;

/// Searches the product and all below it; 1 when something was found.
int CheckImpactsForPublication(KIVIProduct_var& product, unsigned char allInstances,
                               KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas,
                               KIVListValKIVBaseUnknown_var*& holders);
int CheckImpactsForPublication(KIVIProduct_var& product, unsigned char allInstances,
                               KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas);

/// Does the search for a replacement. This also concerns objects that point directly at connectors.
int CheckImpactsOnReplace(KIVIProduct_var& product, KIVListValKIVBaseUnknown_var*& objects);

/// Does the search for one product and, with `allInstances`, for all its instances.
void PrdAnalyseInstancePubImpacts(KIVIProduct_var& product, unsigned char allInstances, int level,
                                  KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas,
                                  KIVListValKIVBaseUnknown_var*& holders, unsigned char replace);

/// The search on one product alone.
void PrdAnalysePubImpacts(KIVIProduct_var& product, int level,
                          KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas,
                          KIVListValKIVBaseUnknown_var*& holders, unsigned char replace);

/// The search on everything below a product.
void PubCheckImpactsRecursif(KIVIProduct_var& product, unsigned char allInstances, int level,
                             KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas,
                             KIVListValKIVBaseUnknown_var*& holders, unsigned char replace);

/// The features that point at a connector directly.
int GetImpactsForConnector(KIVISpecObject* connector, int level,
                           KIVListValKIVBaseUnknown_var*& objects);

/// Writes the product's instance name into the paths.
void ReconnectElementsAfterImpacts(KIVIProduct_var& product, KIVListValKIVBaseUnknown_var* objects,
                                   KIVRawCollint* deltas, KIVListValKIVBaseUnknown_var* holders);

/// Calls KIVIProduct::SetPrdInstanceName. For an instance, also finds the paths that lead through
/// it, and writes the new name into them.
HRESULT PrdRename(KIVIProduct_var product, const KIVUnicodeString& name);

/// Writes a new public name into the paths. The new name comes first.
void ReconnectElementsAfterNameChange(KIVIProduct_var& product,
                                      KIVListValKIVBaseUnknown_var* objects,
                                      const KIVUnicodeString& newName,
                                      const KIVUnicodeString& oldName,
                                      KIVListValKIVBaseUnknown_var* holders);

/// Renames a publication and leaves the mending to the caller; 1 when done. The old name comes
/// first.
int RenamePubObject(const KIVIProduct_var& product, const KIVUnicodeString& oldName,
                    const KIVUnicodeString& newName, KIVListValKIVBaseUnknown_var* objects,
                    KIVListValKIVBaseUnknown_var* holders);
