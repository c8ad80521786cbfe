#pragma once

// Reads, writes and appends the steps of a path.

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/techno/KIVITechnoLinkable.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/publications/PrdPathPlaces.h"

class KIVTechnoSteps;

/// The position of the instance steps in a path. Only the first of them must name its type,
/// "Components".
struct PrdInstanceSteps {
  explicit PrdInstanceSteps(const KIVUnicodeString& path);

  int before = 0;
  int count = 0;
  KIVUnicodeString names;  ///< The names of the instances, each with a "!" behind it.
};

/// The path with a new name for its n-th instance, counted from 1. Empty when the path is shorter,
/// and for an empty name.
KIVUnicodeString PrdWithInstanceStep(KIVUnicodeString path, int level, KIVUnicodeString name);

/// For a path such as "CtorToProd:Product!Components:Pump.1!", which a program has written with the
/// names of today: the path to store. See PrdPathMeantToday, which does this for "Pump.1!Flange".
KIVUnicodeString PrdStepsMeantToday(const KIVIProduct_var& from, KIVUnicodeString path,
                                    bool isStored = false);

/// How far a path would lead if all components were active. `steps` are the steps that could be
/// followed; they start at the first product. The owner of the path must hear of renames on the
/// whole way.
PrdPathReach PrdReachOfNames(const KIVUnicodeString& path, const KIVTechnoSteps& steps);

/// The products that lead from the context down to the target; none when the two are the same. The
/// target may have been picked through an instance of the context. E_FAIL when it does not lie
/// below the context.
HRESULT PrdInstancesBetween(const KIVIProduct_var& context, const KIVIProduct_var& target,
                            KIVListValKIVBaseUnknown_var& instances);

/// Asks the object for its step of the kind `iid`, and appends it. The caller releases the steps of
/// the list.
HRESULT PrdAppendStep(const KIVBaseUnknown* object, const GUID& iid,
                      KIVListPtrKIVITechnoLinkable& steps);

/// Asks the step `from` for the object of this name, and appends the object's step of the kind
/// `iid`.
HRESULT PrdAppendNamedStep(KIVITechnoLinkable* from, const KIVUnicodeString& name, const GUID& iid,
                           KIVListPtrKIVITechnoLinkable& steps);

/// Appends a step for each of the first `count` instances, also for inactive ones: `lastStep` for
/// the last instance, `instanceStep` for the others. When both are the same, the path names the
/// last instance itself, which needs no step.
HRESULT PrdAppendInstanceSteps(const KIVListValKIVBaseUnknown_var& instances, int count,
                               const GUID& instanceStep, const GUID& lastStep,
                               KIVListPtrKIVITechnoLinkable& steps);

/// The shapes through which a path is resolved. May load their documents.
KIVListValKIVBaseUnknown_var PrdListPathShapes(const KIVIPrdRepresentation_var& representation);

/// The first of `shapes` for which KIVPrdTechnoLinks::GetShapeUUID answers `identifier`; empty when
/// there is none.
KIVILinkableObject_var PrdShapeIdentified(const KIVListValKIVBaseUnknown_var& shapes,
                                          const KIVUnicodeString& identifier);
