#pragma once

// Registers objects with the publications at which they point, after a load or an edit, and answers
// who points at what.

#include <functional>
#include <vector>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVISpecObject)

/// Registers each publication of a product with the lower publication at which it points.
void PrdInitPublicationLinks(const KIVIProduct_var& product, KIVListValKIVBaseUnknown_var& visited,
                             int recursive);
void PrdInitPublicationLinks(const KIVIProduct_var& product, int recursive);

/// Registers all publications of a container with the lower publications at which they point. A
/// publication of a parameter also starts to listen to the parameter.
void PrdInitPublicationLinksLM(KIVIContainer_var& container);

/// Calls `remove`, which removes the product. Afterwards, the objects whose paths led to the
/// product are registered at its father, where their paths end now.
void PrdBreakPathsAt(const KIVIProduct_var& product, const std::function<void()>& remove);

/// A representation of the product was renamed. Writes the new name into all paths that lead
/// through it to geometry, also those that go through an instance.
void PrdRenameRepInPaths(const KIVIProduct_var& product, const KIVUnicodeString& oldName,
                         const KIVUnicodeString& newName);

/// A representation was removed from the product. The paths that lead through it to geometry break
/// off there, also those that go through an instance.
void PrdBreakRepInPaths(const KIVIProduct_var& product, const KIVUnicodeString& name);

/// The objects that point at an instance of these products or at anything below it: at the product,
/// its geometry or its publications. Also the objects that wait there for a name.
std::vector<KIVBaseUnknown_var> PrdListPathsInto(const std::vector<KIVIProduct_var>& products);

/// The target of these objects was added, removed or activated. They follow their paths again, and
/// so do the objects that point at them. Answers all of them, each once.
std::vector<KIVBaseUnknown_var> PrdResumePaths(std::vector<KIVBaseUnknown_var> users);

/// Appends the names and the targets of a product's publications to two parallel lists.
void PrdGetAllPublicationsPointed(const KIVIProduct_var& product, KIVListValKIVUnicodeString& names,
                                  KIVListValKIVBaseUnknown_var& objects);

int PrdGetNumberOfPublications(const KIVIProduct_var& product);

/// An object points at this public name of the product. Answers the publication that tells the
/// object about changes and moves. Normally that is the product's own copy, since components may
/// have other places there than in the reference. Without a copy it is the publication of the
/// reference.
KIVISpecObject_var PrdPublicationToWatch(const KIVIProduct_var& product,
                                         const KIVUnicodeString& name);

/// The publication that an object uses, or null. The caller releases it.
KIVBaseUnknown* PrdGetPublication(const KIVBaseUnknown_var& object);

/// Describes an object by type, name and path: see KIVIPublicationImpacts::GetInformation. The
/// texts stay unchanged for an object without that interface.
void PrdGetInformation(const KIVBaseUnknown_var& object, KIVUnicodeString& type,
                       KIVUnicodeString& name, KIVUnicodeString& path);

/// Calls PrdGetInformation for each object, and answers the texts in three new lists. Without
/// objects, the three arguments stay as they are.
void PrdGetObjectInformations(KIVListValKIVBaseUnknown_var* objects,
                              KIVListValKIVUnicodeString*& types,
                              KIVListValKIVUnicodeString*& names,
                              KIVListValKIVUnicodeString*& paths);

/// Appends the objects that point at `object`; E_FAIL when there are none.
HRESULT PrdGetInverseLinks(KIVBaseUnknown* object, KIVListValKIVBaseUnknown_var* links);

/// Appends the objects that point at `link`, directly or through others, and that answer the
/// interface.
void PrdGetRecursivePubInverseLinkObjects(KIVIPrdInverseLink_var& link, const char* interfaceName,
                                          KIVListValKIVBaseUnknown_var* objects);

/// A new list of the objects that reach a connector through publications and answer the interface.
KIVListValKIVBaseUnknown_var* PrdGiveInverseLinkObjects(KIVIConnector* connector,
                                                        const char* interfaceName);

/// The path of an input to its publication. `path` is left as it is when the input uses no
/// publication.
void PrdGiveCtxInputPath(KIVIPrdContextInput_var& input, KIVUnicodeString& path);

/// The public name at the end of the path that PrdGiveCtxInputPath gives; unchanged without a path.
void PrdGiveCtxPublication(KIVIPrdContextInput_var& input, KIVUnicodeString& publicName);

/// The target of an input has changed: redraws all that depends on the input.
void PrdRedrawExternalReferences(KIVIPrdInput_var& input);
void PrdRedrawExternalReferences(KIVIPrdContextInput_var& input);

/// The update stamp of the connector's target. Also tells whether the connector has a target.
void GetSynchroStatus(const KIVIConnector_var& connector, int& status, unsigned char& flag);
