#pragma once

// Functions on a "PUBLISHING" feature that several sources of this folder use.

#include <vector>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"

KIV_DECLARE(KIVICkeParm)

// Catalogs of older versions lack these attributes. They are then added to the single feature, with
// a key that holds for this feature only.
inline const KIVUnicodeString kPrdTechnoTarget = "_PointageTechno";
inline const KIVUnicodeString kPrdTargetProxy = "_ToProxy";

/// The key of the attribute of that name. Null when the feature has no value for it.
KIVISpecAttrKey* PrdValuedKey(const KIVISpecAttrAccess_var& feature, const KIVUnicodeString& name);
void PrdUnsetIfValued(const KIVISpecAttrAccess_var& feature, const KIVUnicodeString& name);

// Names

/// Whether a publication may have this name: not empty, not "..", none of "!:<>", no blank at the
/// end.
bool PrdIsPublicName(const KIVUnicodeString& name);

KIVUnicodeString PrdPublicNameOf(const KIVBaseUnknown* publication);

/// Finds a publication of the product by its name, and where the product lists it. Makes no copies
/// of other publications.
KIVBaseUnknown* PrdLocatePublication(const KIVIProduct_var& product, const KIVUnicodeString& name,
                                     int& position);

/// The functions from PrdNameNewPublication to PrdRemoveListed add, rename and remove a
/// publication. They keep the index of PrdPublicationIndex.cpp up to date, so that the next search
/// for a free name need not read the whole list. An added publication must be new, and in no list
/// yet.
void PrdNameNewPublication(const KIVISpecAttrAccess_var& publication, const KIVUnicodeString& name);
HRESULT PrdAppendPublication(const KIVISpecAttrAccess_var& product, KIVISpecObject* publication);
void PrdRenameListed(const KIVISpecAttrAccess_var& publication, const KIVUnicodeString& name);
HRESULT PrdRemoveListed(const KIVISpecAttrAccess_var& product, int position);

/// Returns 0, as KIVIPrdObjectPublisher does for what it refuses, and leaves the reason: an error
/// of the module's catalog about a publication of this name.
int PrdRefusePublication(const char* key, const KIVIProduct_var& product,
                         const KIVUnicodeString& name);

// Neighbours

/// The product's publications in order, without null entries.
std::vector<KIVBaseUnknown_var> PrdListPublications(const KIVBaseUnknown* product);

/// Whether the publication is stored itself, and is not the copy that an instance shows.
bool PrdIsOriginal(const KIVISpecObject_var& publication);

/// The publication of the same name in the reference of its product. Empty while that is not
/// loaded.
KIVISpecObject_var PrdReferencePublication(const KIVISpecObject_var& publication);

/// A publisher and a public name. The publisher need not have a publication of this name.
struct PrdPublicName {
  KIVIPrdObjectPublisher_var publisher;
  KIVUnicodeString name;
  int depth = 0;  ///< The number of products on the path that led there.

  explicit operator bool() const { return publisher; }
};

/// The publisher and name to which the publication's path leads. Empty without a path, and when a
/// component on the path is missing.
PrdPublicName PrdLowerNameOf(const KIVISpecObject_var& publication);

/// The parameter or geometry to which the publication's path of steps leads. Empty when the
/// publication has no such path, or the object is not found.
KIVBaseUnknown_var PrdTechnoTargetOf(const KIVISpecObject_var& publication);

/// The active component that has the published parameter; it may not be loaded. Empty when the
/// publisher itself has the parameter.
KIVIProduct_var PrdComponentOfTechnoTarget(const KIVISpecObject_var& publication);

/// Which part stands at the end of the path to a published parameter. The part that has the
/// parameter stood there when the path was written.
enum class PrdAtTechnoTarget {
  ItsPart,
  AnotherPart,  ///< It has replaced the part of the parameter, which is no longer the target.
  Nothing,      ///< A component on the way is deleted or not loaded. The path waits for it.
};
PrdAtTechnoTarget PrdWhatStandsAt(const KIVISpecObject_var& publication,
                                  const KIVBaseUnknown* parameter);

/// Stores which parameter is meant, so that it is found under any later name. Within a document
/// this is a pointer, across documents a proxy.
void PrdKeepParameter(const KIVISpecObject_var& publication, const KIVICkeParm_var& parameter);

/// The path of a published parameter: "Components:Bolt.1!Parameters:Mass!" for the parameter of a
/// component. Paths of older versions lack the components, and lead to the first parameter of that
/// name.
KIVUnicodeString PrdTechnoPathOf(const KIVISpecAttrAccess_var& publication);

/// The path from a publisher to a parameter or geometry, as a row of steps. Empty when there is no
/// such path. It leads through the component at which the user picked the object, or else through
/// the nearest one that shows it.
KIVUnicodeString PrdTechnoPathTo(KIVBaseUnknown* object, const KIVIProduct_var& publisher,
                                 const KIVIProduct_var& pickedAt = nullptr);

/// The path to a parameter, with the new name that the parameter got.
KIVUnicodeString PrdWithParameterName(const KIVUnicodeString& path, KIVBaseUnknown* parameter,
                                      const KIVIProduct_var& publisher);

/// All publications that point at this publication or at a copy of it, directly or through others.
std::vector<KIVBaseUnknown_var> PrdListPublicationsAbove(const KIVBaseUnknown_var& publication);

// Telling others

/// Adds an entry for `publication` to the data-management log of the document that contains
/// `written`, if the document keeps such a log.
void PrdLogChange(const KIVBaseUnknown* written, KIVBaseUnknown* publication, KIVPDMModType type);

/// What waits at the product (PrdListWaiting) and may do so for a public name: all but the links to
/// products. An assembly can have thousands of these whose component is gone.
std::vector<KIVBaseUnknown_var> PrdListWaitingForNames(const KIVBaseUnknown* product);

/// Some objects point at a name that the product does not publish yet, and wait at the product for
/// it. Makes them look for the name again, at this product and at its instances.
void PrdWakeWaiting(const KIVISpecObject_var& product);

/// Redraws the publication, its copies, and all publications that point at one of these.
void PrdRedrawPublication(const KIVISpecObject_var& publication);

/// Has undo and redo redraw the feature.
void PrdRecordRedraw(const KIVISpecObject_var& feature);
