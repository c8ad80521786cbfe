#pragma once

// What the sources of this folder share about a "PUBLISHING" feature.

#include <vector>

#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdQueries.h"

KIV_DECLARE(KIVICkeParm)

// Older catalogs lack these attributes. They are then added to the feature, with a key of its own.
inline const KIVUnicodeString kPrdTechnoTarget = "_PointageTechno";
inline const KIVUnicodeString kPrdTargetStamps = "_ModifiersTS";
inline const KIVUnicodeString kPrdTargetProxy = "_ToProxy";

/// The key of the attribute of that name when it has a value, else null.
KIVISpecAttrKey* PrdValuedKey(const KIVISpecAttrAccess_var& feature, const KIVUnicodeString& name);
void PrdUnsetIfValued(const KIVISpecAttrAccess_var& feature, const KIVUnicodeString& name);

// Names

/// Not empty, not "..", none of "!:<>", no blank at the end.
bool PrdIsPublicName(const KIVUnicodeString& name);

KIVUnicodeString PrdPublicNameOf(const KIVBaseUnknown* publication);

/// What the product publishes by that name, and where it lists it. Makes no copies of others.
KIVBaseUnknown* PrdLocatePublication(const KIVIProduct_var& product, const KIVUnicodeString& name,
                                     int& position);

/// The writes that add, rename and remove a publication. Unlike any others, they do not make the
/// next search for a free name read a whole list. One that is added must be new, and in no list
/// yet.
void PrdNameNewPublication(const KIVISpecAttrAccess_var& publication, const KIVUnicodeString& name);
HRESULT PrdAppendPublication(const KIVISpecAttrAccess_var& product, KIVISpecObject* publication);
void PrdRenameListed(const KIVISpecAttrAccess_var& publication, const KIVUnicodeString& name);
HRESULT PrdRemoveListed(const KIVISpecAttrAccess_var& product, int position);

/// Whether the name is allowed, and no other publication of the same product has it.
bool PrdCanRename(const KIVISpecObject_var& publication, const KIVUnicodeString& name);

// Neighbours

/// The product's publications in order, without null entries.
std::vector<KIVBaseUnknown_var> PrdListPublications(const KIVBaseUnknown* product);

/// Whether the publication is stored as such, and is not the copy that an instance shows.
bool PrdIsOriginal(const KIVISpecObject_var& publication);

/// The publication of the same name in the reference of its product; empty when out of reach.
KIVISpecObject_var PrdReferencePublication(const KIVISpecObject_var& publication);

/// A public name at one product, which need not publish it.
struct PrdPublicName {
  KIVIPrdObjectPublisher_var publisher;
  KIVUnicodeString name;
  int depth = 0;  ///< Of the path that led there.

  explicit operator bool() const { return publisher; }
};

/// Where the publication's path leads; nowhere when it has none or an instance on it is missing.
PrdPublicName PrdLowerNameOf(const KIVISpecObject_var& publication);

/// The parameter or geometry at the end of the publication's path of steps; may be empty.
KIVBaseUnknown_var PrdTechnoTargetOf(const KIVISpecObject_var& publication);

/// The active component whose parameter that is, though it may not be loaded. Empty for one of the
/// publisher's own.
KIVIProduct_var PrdComponentOfTechnoTarget(const KIVISpecObject_var& publication);

/// What the path to a parameter leads to, of which the publication has the parameter or had it.
enum class PrdAtTechnoTarget {
  ItsPart,
  AnotherPart,  ///< It has taken the place; the parameter is the target no more.
  Nothing,      ///< A component on the way is gone or not loaded. The path waits for it.
};
PrdAtTechnoTarget PrdWhatStandsAt(const KIVISpecObject_var& publication,
                                  const KIVBaseUnknown* parameter);

/// Keeps which parameter is meant, whatever name it gets: by a proxy, or in the publication's own
/// document by the parameter itself.
void PrdKeepParameter(const KIVISpecObject_var& publication, const KIVICkeParm_var& parameter);

/// That path: "Components:Bolt.1!Parameters:Mass!" for the parameter of a component. Older ones
/// lack the components, and find the first parameter of that name.
KIVUnicodeString PrdTechnoPathOf(const KIVISpecAttrAccess_var& publication);

/// The path of steps from a publisher to such an object; empty when there is none. It leads through
/// the component at which the object was picked, or else through the nearest that shows it.
KIVUnicodeString PrdTechnoPathTo(KIVBaseUnknown* object, const KIVIProduct_var& publisher,
                                 const KIVIProduct_var& pickedAt = nullptr);

/// The path to a parameter after that got another name.
KIVUnicodeString PrdWithParameterName(const KIVUnicodeString& path, KIVBaseUnknown* parameter,
                                      const KIVIProduct_var& publisher);

/// The publications that lead through this one or through a copy of it, at whatever remove.
std::vector<KIVBaseUnknown_var> PrdListPublicationsAbove(const KIVBaseUnknown_var& publication);

// Telling others

/// An entry for `publication` in the data-management log, if any, of the document of `written`.
void PrdLogChange(const KIVBaseUnknown* written, KIVBaseUnknown* publication, KIVPDMModType type);

/// Lets the objects that wait at the product or at one of its instances look again.
void PrdWakeWaiting(const KIVISpecObject_var& product);

/// Redraws the publication, its copies, and the upper publications that lead through them.
void PrdRedrawPublication(const KIVISpecObject_var& publication);

/// Has undo and redo redraw the feature.
void PrdRecordRedraw(const KIVISpecObject_var& feature);
