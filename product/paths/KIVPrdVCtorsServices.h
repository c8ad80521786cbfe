#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)
class KIVIConnector;
class KIVIContainer;
class KIVIProxyObject;
class KIVISpecAttrAccess;

/// Operations on virtual connectors and on the links that end at them. E_INVALIDARG for a null
/// product, link or connector.
class KIVPrdVCtorsServices {
 public:
  /// Marks the targets of the product's virtual connectors as lost. The flags tell what else is
  /// removed.
  static HRESULT BreakVirtualLinks(KIVIProduct* product, unsigned char breakLinks,
                                   unsigned char removeProxies, unsigned char clearManager);

  /// Appends the connector at which the link ends. A null list is made, also on failure.
  static HRESULT GetListConnectors(KIVISpecAttrAccess* link,
                                   KIVListValKIVBaseUnknown_var*& connectors);

  /// The product's virtual connectors stop (0), start (1) or restart (2) watching the geometry that
  /// they point at.
  static HRESULT ManageVCtorsCBModifGeo(KIVIProduct* product, int mode);

  /// Removes the proxies of all links that end at the connector.
  static HRESULT RemoveProxyForVCtor(KIVIConnector* connector);

  static HRESULT RemoveVCtors(KIVIProduct* product);

  /// Points a link at a connector, virtual or real.
  static HRESULT SetVirtualConnector(KIVISpecAttrAccess* link, KIVIConnector* connector,
                                     unsigned char makeProxy, KIVIContainer* container,
                                     KIVIProduct* product, KIVIProxyObject* proxy);
};

/// Removes the virtual connectors of the product and its instances, also in each undo and redo.
/// They remember geometry that is no longer valid. New ones are made when a path leads to them.
void PrdRenewVirtualConnectors(const KIVISpecObject_var& product);
