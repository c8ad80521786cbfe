#pragma once

// Finds the objects whose paths lead through a product, and mends the paths after a change.
//
// The functions append to parallel lists, which are made on demand. `objects`: the objects with
// such a path. `deltas`: the level of the product in the path of each. `holders`: the object among
// whose inverse links each was found, or the product at which it waits for a name.

#include "product/interfaces/KIVPrdForward.h"

class KIVISpecObject;

/// Finds the objects whose paths lead through the product, and end at it or at anything below it. 1
/// when there are any.
int CheckImpactsForPublication(KIVIProduct_var& product, unsigned char allInstances,
                               KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas,
                               KIVListValKIVBaseUnknown_var*& holders);
int CheckImpactsForPublication(KIVIProduct_var& product, unsigned char allInstances,
                               KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas);

/// Call it before the product is replaced. Finds the objects whose paths lead through the product,
/// and those that point directly at connectors in it. 1 when there are any.
int CheckImpactsOnReplace(KIVIProduct_var& product, KIVListValKIVBaseUnknown_var*& objects);

/// Finds the objects whose paths lead through the component that changes, and end at `product`, its
/// connectors or its publications. With `allInstances`, also those whose paths end at one of its
/// instances. `product` lies `level` levels below the component that changes.
void PrdAnalyseInstancePubImpacts(KIVIProduct_var& product, unsigned char allInstances, int level,
                                  KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas,
                                  KIVListValKIVBaseUnknown_var*& holders, unsigned char replace);

/// Does what PrdAnalyseInstancePubImpacts does, for this very product and no other instance.
void PrdAnalysePubImpacts(KIVIProduct_var& product, int level,
                          KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas,
                          KIVListValKIVBaseUnknown_var*& holders, unsigned char replace);

/// Calls PrdAnalyseInstancePubImpacts for all products below this one.
void PubCheckImpactsRecursif(KIVIProduct_var& product, unsigned char allInstances, int level,
                             KIVListValKIVBaseUnknown_var*& objects, KIVRawCollint*& deltas,
                             KIVListValKIVBaseUnknown_var*& holders, unsigned char replace);

/// The features that point at a connector directly.
int GetImpactsForConnector(KIVISpecObject* connector, int level,
                           KIVListValKIVBaseUnknown_var*& objects);

/// Writes the present instance name of the product into the paths of the `objects`.
void ReconnectElementsAfterImpacts(KIVIProduct_var& product, KIVListValKIVBaseUnknown_var* objects,
                                   KIVRawCollint* deltas, KIVListValKIVBaseUnknown_var* holders);

/// Calls KIVIProduct::SetPrdInstanceName. For an instance, also finds the paths that lead through
/// it, and writes the new name into them.
HRESULT PrdRename(KIVIProduct_var product, const KIVUnicodeString& name);

/// Writes the new name of a publication into the paths of the `objects`.
void ReconnectElementsAfterNameChange(KIVIProduct_var& product,
                                      KIVListValKIVBaseUnknown_var* objects,
                                      const KIVUnicodeString& newName,
                                      const KIVUnicodeString& oldName,
                                      KIVListValKIVBaseUnknown_var* holders);

/// Renames a publication, and appends the objects that point at it to the lists. Their paths have
/// the old name until the caller passes the lists to ReconnectElementsAfterNameChange. 1 when the
/// publication was renamed.
int RenamePubObject(const KIVIProduct_var& product, const KIVUnicodeString& oldName,
                    const KIVUnicodeString& newName, KIVListValKIVBaseUnknown_var* objects,
                    KIVListValKIVBaseUnknown_var* holders);
