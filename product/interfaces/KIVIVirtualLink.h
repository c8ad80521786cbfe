#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdTypes.h"

class KIVIConnectable;
class KIVIConnector;
class KIVIContainer;
class KIVILinkableObject;
class KIVIProxyObject;

/// A link that stores the path to its target. The path ends at a virtual connector
/// (KIVIVirtualConnector).
///
/// On a product link whose path contains no virtual connector, both forms of SetVirtualConnector,
/// GetVirtualConnector and ManagePointedInverseLink answer E_FAIL and leave their outputs alone.
KIV_INTERFACE(KIVIVirtualLink, "")
class KIVIVirtualLink : public virtual KIVBaseUnknown {
 public:
  /// Points at `target` as the product `seenThrough` shows it. With `makeProxy`, a KIVIProxyObject,
  /// which stands for the target while that is not loaded, is made in `container`, or in the
  /// container of `product`. `proxy` is not read.
  virtual HRESULT SetVirtualConnector(KIVILinkableObject* target, KIVIConnectable* seenThrough,
                                      unsigned char makeProxy, KIVIContainer* container,
                                      KIVIProduct* product, KIVIProxyObject* proxy) = 0;

  /// Points at an existing virtual connector. E_POINTER for null.
  virtual HRESULT SetVirtualConnector(KIVIConnector* connector, unsigned char makeProxy,
                                      KIVIContainer* container, KIVIProduct* product,
                                      KIVIProxyObject* proxy) = 0;

  /// Whether the link points at a connector with the same product and the same target.
  virtual unsigned char IsPointingTo(KIVIConnector* connector) = 0;

  /// Resolves the path. S_OK with a null connector is possible.
  virtual HRESULT GetVirtualConnector(KIVIConnector*& connector,
                                      unsigned char substituteProxies) = 0;

  /// "No path" removes the path. "Unresolved" removes the link from the objects that point at the
  /// connector; the path is resolved again at the next use. "Resolved" changes nothing: S_FALSE
  /// when the path does not resolve.
  virtual HRESULT SetState(KIVPrsVirtualLinkState state) = 0;

  /// Changes the path. With `firstName`, `newText` replaces the name in the first step of the path.
  /// With a `position`, it replaces the name at that position, and otherwise `oldText`.
  virtual HRESULT ReplaceConnectorSubPath(const KIVUnicodeString& oldText,
                                          const KIVUnicodeString& newText, unsigned char firstName,
                                          int position) = 0;

  /// Adds the link to the objects that point at the connector, with the time stamp of the
  /// connector's geometry, or removes it from them.
  virtual HRESULT ManagePointedInverseLink(KIVIConnector* connector, long stamp,
                                           unsigned char add) = 0;

  virtual HRESULT GetState(KIVPrsVirtualLinkState& state) = 0;
};
