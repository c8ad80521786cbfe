#pragma once

#include "product/interfaces/KIVPrdForward.h"

class KIVIProxyObject;
class KIVISpecAttrKey;
KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVIContainer)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVISpecAttrAccess)
KIV_DECLARE(KIVISpecObject)

/// Manages proxies. A proxy is a stored feature that answers for the target of a link while the
/// target's document is closed.
///
/// An owner has one proxy in "_ToProxy", or with `list` several in "_ToProxies". A null owner gives
/// E_INVALIDARG.
class KIVPrdProxyServices {
 public:
  // Making, storing and removing (KIVPrdProxyServices.cpp).

  /// Makes a proxy in the container or, without one, in that of the product. `*proxy` must be null.
  static HRESULT CreateProxy(KIVILinkableObject_var pointed, KIVIProduct* product,
                             KIVIContainer_var container, KIVILinkableObject** proxy);

  /// CreateProxy and StoreProxy in one.
  static HRESULT AddProxyToFeature(KIVILinkableObject_var pointed, KIVIProduct* product,
                                   KIVIContainer_var container, KIVISpecAttrAccess_var owner,
                                   KIVISpecAttrKey* key, unsigned char list);

  /// Stores a proxy in the attribute `key` of the owner. A null key stands for "_ToProxy" or, with
  /// `list`, for "_ToProxies".
  static HRESULT StoreProxy(KIVISpecAttrAccess* owner, KIVILinkableObject_var proxy,
                            KIVISpecAttrKey* key, unsigned char list);

  /// Marks the owner as having proxies.
  static HRESULT StoreHasProxy(KIVISpecAttrAccess* owner);

  /// The owner's single proxy; E_FAIL when it has none.
  static HRESULT GetProxyReferenceObject(KIVISpecAttrAccess* owner, KIVIProxyObject*& proxy);

  /// The owner stops using its proxies. Other features may still use them.
  static HRESULT RemoveProxy(KIVISpecAttrAccess* owner, unsigned char list);

  static HRESULT RemoveAProxyInList(KIVISpecAttrAccess* owner, int position);

  /// Releases the proxies that RemoveProxy has taken out of a list.
  static void ClearProxies();

  /// The owner stops using its single proxy, and "_ToProxy" is cleared, whatever its value.
  static void TotallyRemoveProxyForCtxInput(KIVISpecAttrAccess_var owner);

  // Proxy connectors (KIVPrdProxyServicesConnectors.cpp).

  /// Give the connector or the proxy that a KIVPrdProxyConnector holds. They fail for any other
  /// connector.
  static HRESULT GetCtorFromProxyCtor(KIVIConnector* proxyConnector, KIVIConnector*& connector);
  static HRESULT GetProxyObjectFromCtor(KIVIConnector* proxyConnector, KIVIProxyObject*& proxy);

  /// A KIVPrdProxyConnector for a connector, with the proxy that the owner has for it.
  static HRESULT CreateProxyForConnector(KIVISpecAttrAccess* owner, KIVISpecAttrKey* key,
                                         int position, KIVBaseUnknown** connector);

  /// Wraps a published connector together with the proxy of its publication.
  static HRESULT CreateCtorProxyForPublication(KIVISpecObject* connection,
                                               KIVIPrdObjectPublisher* publisher,
                                               KIVUnicodeString publicName,
                                               KIVIConnector*& connector);

  static void AddProxyAndContainer(KIVIConnector_var connector, const KIVIContainer_var& container,
                                   KIVISpecObject_var link);

  // Checks and repairs (KIVPrdProxyServicesChecks.cpp).

  /// Compares the proxies of a family with its connectors. 0: they match. 1: they do not; `stale`
  /// receives the first proxy with another target, if any. 2: they cannot be compared, for instance
  /// because the family has no proxies.
  static int CheckConsistencyOfProxyAndConnector(KIVISpecAttrAccess_var family,
                                                 KIVListValKIVBaseUnknown_var& stale);

  /// Calls CheckConsistencyOfProxyAndConnector, and deactivates the proxy that does not match.
  static int CheckAndCleanProxy(KIVISpecAttrAccess_var family);

  /// Before a replacement: the connector families that will need new proxies.
  static void GetImpactedCFForReprox(KIVIProduct* unused, KIVIProduct* replaced,
                                     KIVListValKIVBaseUnknown_var& families);

  /// Call it after a replacement: makes the proxies again.
  static void ReproxAfterReplace(KIVIProduct* holder, KIVIProduct* newComponent,
                                 KIVListValKIVBaseUnknown_var& families);

  /// Makes a family's missing proxy; S_FALSE when none is needed.
  static HRESULT ProxifyOnTheFly_ConnectorsFamily(KIVISpecAttrAccess* family, KIVIProduct* holder);

  /// Makes the missing proxies for all connections of a product.
  static HRESULT ProxifyOnTheFly_Product(KIVIProduct* product);
};
