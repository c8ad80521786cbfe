#pragma once

// What the writers of paths, the steps and the features that store paths share.

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/representation/KIVIPrdRepresentation.h"
#include "platform/techno/KIVITechnoLinkable.h"
#include "product/interfaces/KIVPrdForward.h"
#include "product/publications/PrdPathBreaks.h"

class KIVTechnoSteps;

/// Where the instance steps stand in a path. Only the first of them need name its protocol.
struct PrdInstanceSteps {
  explicit PrdInstanceSteps(const KIVUnicodeString& path);

  int before = 0;
  int count = 0;
  KIVUnicodeString names;  ///< Each with a "!" behind it.
};

/// The path with another name for its n-th instance, counted from 1. Empty when it has none there,
/// and for an empty name.
KIVUnicodeString PrdWithInstanceStep(KIVUnicodeString path, int level, KIVUnicodeString name);

/// PrdPathMeantToday for a path of steps.
KIVUnicodeString PrdStepsMeantToday(const KIVIProduct_var& from, KIVUnicodeString path,
                                    bool isStored = false);

/// How far a path would lead if all components were active. Who keeps it must hear of renames on
/// all of that way. The steps are those that it has got to; it starts at the first product.
PrdPathReach PrdReachOfNames(const KIVUnicodeString& path, const KIVTechnoSteps& steps);

/// The products that lead from the context down to the target; none when the two are the same. The
/// target may have been picked through an instance of the context. E_FAIL when it lies elsewhere.
HRESULT PrdInstancesBetween(const KIVIProduct_var& context, const KIVIProduct_var& target,
                            KIVListValKIVBaseUnknown_var& instances);

/// Appends the step that the object is for a step interface, with a reference.
HRESULT PrdAppendStep(const KIVBaseUnknown* object, const GUID& iid,
                      KIVListPtrKIVITechnoLinkable& steps);

/// The same for the object that a step knows by that name.
HRESULT PrdAppendNamedStep(KIVITechnoLinkable* from, const KIVUnicodeString& name, const GUID& iid,
                           KIVListPtrKIVITechnoLinkable& steps);

/// Appends a step for each of the first `count` instances, also for those that are switched off:
/// `lastStep` for the last one, `instanceStep` before. When the two are the same, the last instance
/// is what the path names, and no step.
HRESULT PrdAppendInstanceSteps(const KIVListValKIVBaseUnknown_var& instances, int count,
                               const GUID& instanceStep, const GUID& lastStep,
                               KIVListPtrKIVITechnoLinkable& steps);

/// The shapes through which a path is resolved. May load their documents.
KIVListValKIVBaseUnknown_var PrdListPathShapes(const KIVIPrdRepresentation_var& representation);

/// The first of the shapes that KIVPrdTechnoLinks::GetShapeUUID calls so, or empty.
KIVILinkableObject_var PrdShapeIdentified(const KIVListValKIVBaseUnknown_var& shapes,
                                          const KIVUnicodeString& identifier);
