#pragma once

#include <functional>
#include <vector>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVISpecObject)

/// The active components, for a range-for.
std::vector<KIVIProduct_var> PrdListChildren(const KIVIProduct_var& product);

/// Lists what GetAllChildren lists, but only the copies that exist already. It makes no others,
/// since a new copy has no state of its own.
KIVListValKIVBaseUnknown_var PrdListPresentBelow(const KIVIProduct_var& product,
                                                 bool includeInactive = false);

/// Calls `visit` for the feature and for its instances at every level, as
/// KIVPrdServices::GetAllInstances lists them.
void PrdForEachInstance(const KIVISpecObject_var& feature,
                        const std::function<void(const KIVBaseUnknown_var&)>& visit);

/// Does the same as PrdForEachInstance, but leaves out the copies that are not stored.
void PrdForEachStoredInstance(const KIVISpecObject_var& feature,
                              const std::function<void(const KIVBaseUnknown_var&)>& visit);

/// False for a copy that nobody has asked for anything. It exists only because an assembly above
/// has a copy of it, and has no view, no listener and no value of its own.
bool PrdIsInUse(const KIVBaseUnknown_var& feature);

/// Does the same as PrdForEachInstance, but leaves out the copies that nobody has asked for
/// anything (PrdIsInUse).
void PrdForEachInstanceInUse(const KIVISpecObject_var& feature,
                             const std::function<void(const KIVBaseUnknown_var&)>& visit);

/// Calls `visit` for those of PrdForEachInstanceInUse that differ from most others: the stored
/// ones, and the copies that something points at or that KIVSpecCopies::SingleOut was called for.
/// Costs by these.
void PrdForEachSingledOut(const KIVISpecObject_var& feature,
                          const std::function<void(const KIVBaseUnknown_var&)>& visit);

/// KIVPrdPrivateServices::GetAllPointingDocsList for several documents, in one walk.
KIVListPtrKIVDocument PrdListPointingAtAny(const KIVListPtrKIVDocument& documents);

/// Splits a file name at its last ".". Without one, both outputs are empty.
void ExploseFileNameToNameAndType(const KIVUnicodeString& fileName, KIVUnicodeString& name,
                                  KIVUnicodeString& type);

/// An identifier text: `a` and `b` in hexadecimal, 8 characters of `c`, 18 of `d`, then `e`.
KIVUnicodeString BuildWUMBuuid(const unsigned char a[8], const unsigned char b[8], const char* c,
                               const char* d, const char* e);

/// Releases the product, which may be null, and answers 0.
int ApplyReleaseOnKIVIProduct(KIVIProduct* product);
