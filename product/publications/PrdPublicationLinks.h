#pragma once

// Who points at publications: registering after a load or an edit, and questions about it.

#include <functional>
#include <vector>

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVISpecObject)

/// Registers a product's publications with the lower ones they point at.
void PrdInitPublicationLinks(const KIVIProduct_var& product, KIVListValKIVBaseUnknown_var& visited,
                             int recursive);
void PrdInitPublicationLinks(const KIVIProduct_var& product, int recursive);

/// The same for all publications of a container; those of parameters start to follow them.
void PrdInitPublicationLinksLM(KIVIContainer_var& container);

/// Runs the removal of the product. Those whose path led to it stand at its father afterwards.
void PrdBreakPathsAt(const KIVIProduct_var& product, const std::function<void()>& remove);

/// For a representation of the product that has got another name: writes that into the paths that
/// lead through it to geometry, whichever instance they come by.
void PrdRenameRepInPaths(const KIVIProduct_var& product, const KIVUnicodeString& oldName,
                         const KIVUnicodeString& newName);

/// For a representation of that name that the product has lost: the paths that lead through it to
/// geometry break off there, also those that come by an instance.
void PrdBreakRepInPaths(const KIVIProduct_var& product, const KIVUnicodeString& name);

/// Those who point at an instance of these products, at its geometry or at a publication of it, or
/// at what lies below it, or wait there.
std::vector<KIVBaseUnknown_var> PrdListPathsInto(const std::vector<KIVIProduct_var>& products);

/// After the target of these has come, gone or been switched on: they and those who point at them
/// follow their paths. Answers all of them, each once.
std::vector<KIVBaseUnknown_var> PrdResumePaths(std::vector<KIVBaseUnknown_var> users);

/// Appends the names and the targets of a product's publications to two parallel lists.
void PrdGetAllPublicationsPointed(const KIVIProduct_var& product, KIVListValKIVUnicodeString& names,
                                  KIVListValKIVBaseUnknown_var& objects);

int PrdGetNumberOfPublications(const KIVIProduct_var& product);

/// The publication that tells whoever reaches it through this product of changes and moves. It is
/// the product's own, as its components may get other places there than in its reference. Where it
/// has none, that of the reference tells all.
KIVISpecObject_var PrdPublicationToWatch(const KIVIProduct_var& product,
                                         const KIVUnicodeString& name);

/// The publication that an object uses, with a reference; or null.
KIVBaseUnknown* PrdGetPublication(const KIVBaseUnknown_var& object);

/// See KIVIPublicationImpacts::GetInformation; the texts stay as they are for other objects.
void PrdGetInformation(const KIVBaseUnknown_var& object, KIVUnicodeString& type,
                       KIVUnicodeString& name, KIVUnicodeString& path);

/// The same for many objects, as three new lists; untouched when there are no objects.
void PrdGetObjectInformations(KIVListValKIVBaseUnknown_var* objects,
                              KIVListValKIVUnicodeString*& types,
                              KIVListValKIVUnicodeString*& names,
                              KIVListValKIVUnicodeString*& paths);

/// Appends the objects that point at `object`; E_FAIL when there are none.
HRESULT PrdGetInverseLinks(KIVBaseUnknown* object, KIVListValKIVBaseUnknown_var* links);

/// Appends those that point at it, also through others, and answer the interface.
void PrdGetRecursivePubInverseLinkObjects(KIVIPrdInverseLink_var& link, const char* interfaceName,
                                          KIVListValKIVBaseUnknown_var* objects);

/// A new list of the objects that reach a connector through publications and answer the interface.
KIVListValKIVBaseUnknown_var* PrdGiveInverseLinkObjects(KIVIConnector* connector,
                                                        const char* interfaceName);

/// The path of an input to its publication; untouched when it has none.
void PrdGiveCtxInputPath(KIVIPrdContextInput_var& input, KIVUnicodeString& path);

/// The last element of that path.
void PrdGiveCtxPublication(KIVIPrdContextInput_var& input, KIVUnicodeString& publicName);

/// Redraws what depends on an input whose target has changed.
void PrdRedrawExternalReferences(KIVIPrdInput_var& input);
void PrdRedrawExternalReferences(KIVIPrdContextInput_var& input);

/// The update stamp of a connector's target, and whether it has one.
void GetSynchroStatus(const KIVIConnector_var& connector, int& status, unsigned char& flag);
