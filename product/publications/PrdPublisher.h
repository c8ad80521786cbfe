#pragma once

// Making and resolving publications. The caller releases the objects that are handed out.

#include "product/interfaces/KIVPrdForward.h"

class KIVIConnector;
class KIVIProxyObject;
class KIVISpecObject;

/// Adds a publication without a target to the publisher. Null when the name is not allowed.
KIVISpecObject* CreatePublication(KIVIPrdObjectPublisher* publisher, const KIVUnicodeString& name);

/// Finds what a public name stands for. 0: nothing. 1: `object` is the target. 2, with
/// `stopAtFirstLevel`: `object` is a lower publisher, which publishes `lowerName`.
int ResolvePublication(KIVIPrdObjectPublisher* publisher, const KIVUnicodeString& name,
                       KIVBaseUnknown*& object, KIVUnicodeString& lowerName, int stopAtFirstLevel,
                       int proxyWanted, KIVIProxyObject*& proxy);

/// The published object, and its proxy when it has one. E_FAIL when there is no object.
HRESULT ResolvePublicationWithProxy(KIVIPrdObjectPublisher* publisher, const KIVUnicodeString& name,
                                    KIVBaseUnknown*& object, KIVIProxyObject*& proxy);

/// The published object, for a command that needs it loaded: loads all products on the way to it.
KIVBaseUnknown_var PrdLoadedPublishedObject(const KIVIPrdObjectPublisher_var& publisher,
                                            const KIVUnicodeString& name);

/// Gives the proxy of a publication's target. 0 when the publication has one, 1 when not.
int GetPublicationProxy(KIVISpecObject* publication, KIVIProxyObject*& proxy);

/// The path from a publisher down to a publication of one of its components. `depth` is 0 when
/// `lower` does not lie below the publisher.
HRESULT BuildLowerPublicationPath(KIVIPrdObjectPublisher* publisher, const KIVUnicodeString& name,
                                  KIVIPrdObjectPublisher* lower, const KIVUnicodeString& lowerName,
                                  KIVUnicodeString& path, int& depth);

/// All objects that wait at the products of these publications look for their targets again.
int WarnTemporaryPointingObjects(KIVListValKIVBaseUnknown_var& publications);

/// The uppermost publications of a connector, up to `publisher`, as two parallel lists.
HRESULT FromConnectorToUpperPublications(KIVIConnector* connector,
                                         KIVIPrdObjectPublisher* publisher,
                                         KIVListValKIVBaseUnknown_var*& publishers,
                                         KIVListValKIVUnicodeString*& names);

/// While this is on, the tree of a part is not refreshed when one of its publications gets a
/// target.
void ActivatePubPCS(unsigned char on);
