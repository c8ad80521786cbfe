#pragma once

#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVISpecObject)
class KIVIConnector;
class KIVIContainer;
class KIVIProxyObject;
class KIVISpecAttrAccess;

/// Operations on virtual connectors and the links that end at them. E_INVALIDARG for a null
/// product, link or connector.
class KIVPrdVCtorsServices {
 public:
  /// Marks the targets of the product's virtual connectors as lost; the flags say what else goes.
  static HRESULT BreakVirtualLinks(KIVIProduct* product, unsigned char breakLinks,
                                   unsigned char removeProxies, unsigned char clearManager);

  /// Appends the connector at which the link ends. A null list is made, also on failure.
  static HRESULT GetListConnectors(KIVISpecAttrAccess* link,
                                   KIVListValKIVBaseUnknown_var*& connectors);

  /// Stops (0), starts (1) or restarts (2) the watching of the targets.
  static HRESULT ManageVCtorsCBModifGeo(KIVIProduct* product, int mode);

  /// Removes the proxies of all links that end at the connector.
  static HRESULT RemoveProxyForVCtor(KIVIConnector* connector);

  static HRESULT RemoveVCtors(KIVIProduct* product);

  /// Points a link at a connector, virtual or real.
  static HRESULT SetVirtualConnector(KIVISpecAttrAccess* link, KIVIConnector* connector,
                                     unsigned char makeProxy, KIVIContainer* container,
                                     KIVIProduct* product, KIVIProxyObject* proxy);
};

/// Removes the virtual connectors of the product and of its instances, also in each undo and redo.
/// They keep the geometry that they have found, and are made again as paths lead to them.
void PrdRenewVirtualConnectors(const KIVISpecObject_var& product);
