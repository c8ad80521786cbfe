#pragma once

#include "product/interfaces/KIVIPLMVirtualLink.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/interfaces/KIVPrdTypes.h"

class KIVIConnectable;
class KIVIContainer;
class KIVILinkableObject;
class KIVIProxyObject;
class KIVISpecAttrKey;

KIV_DECLARE(KIVIConnector)
KIV_DECLARE(KIVPrdVirtualLinkAdapter)

/// Base of the features that keep a virtual link in one of their attributes. A derived class is
/// tied to the interfaces it answers. Keys are borrowed.
///
/// Resolving the path enters the link among the inverse links of its virtual connector. The link
/// leaves them when its path changes, also by an undo, and when the link is removed or unloaded.
class KIVPrdVirtualLinkAdapter : public KIVIVirtualLink, public KIVIPLMVirtualLink {
  KIV_CLASS(KIVPrdVirtualLinkAdapter)

 public:
  /// The attribute that stores the path. E_FAIL when the feature does not have this attribute.
  virtual HRESULT GetPointingAttributeKey(KIVISpecAttrKey*& key) = 0;

  /// The attribute that holds a list of proxies; the default leaves the key null.
  virtual HRESULT GetProxyAttributeKey(KIVISpecAttrKey*& key) const;

  /// The stamp in the first step of the path; E_FAIL when there is none.
  virtual HRESULT GetUpdateStamp(int& stamp);

  // KIVIVirtualLink
  HRESULT SetVirtualConnector(KIVILinkableObject* target, KIVIConnectable* seenThrough,
                              unsigned char makeProxy, KIVIContainer* container,
                              KIVIProduct* product, KIVIProxyObject* proxy) override;
  HRESULT SetVirtualConnector(KIVIConnector* connector, unsigned char makeProxy,
                              KIVIContainer* container, KIVIProduct* product,
                              KIVIProxyObject* proxy) override;
  unsigned char IsPointingTo(KIVIConnector* connector) override;
  HRESULT GetVirtualConnector(KIVIConnector*& connector, unsigned char substituteProxies) override;
  HRESULT SetState(KIVPrsVirtualLinkState state) override;
  HRESULT ReplaceConnectorSubPath(const KIVUnicodeString& oldText, const KIVUnicodeString& newText,
                                  unsigned char firstName, int position) override;
  HRESULT ManagePointedInverseLink(KIVIConnector* connector, long stamp,
                                   unsigned char add) override;
  HRESULT GetState(KIVPrsVirtualLinkState& state) override;

  // KIVIPLMVirtualLink
  HRESULT GetFullPath(KIVUnicodeString& path) override;
  HRESULT SetFullPath(const KIVUnicodeString& path) override;
  HRESULT GetPrivatePath(KIVUnicodeString& path) override;
  HRESULT SetPrivatePath(const KIVUnicodeString& path) override;
  HRESULT GetPublicPath(KIVUnicodeString& path) override;
  HRESULT SetPublicPath(const KIVUnicodeString& path) override;

 protected:
  /// The number of instance steps; -1 and E_FAIL without a path.
  HRESULT GetDepth(int& depth);

  /// Reads the path that the link stores. E_FAIL when there is none.
  HRESULT GetPointingAttributeValue(KIVISpecAttrKey* key, KIVUnicodeString& path);

  /// Stores the path, for the link's instances too, and resolves it.
  HRESULT SetPointingAttributeValue(KIVISpecAttrKey* key, const KIVUnicodeString& path,
                                    KIVIProduct* relay);

  /// Enters the link, with the depth of its path, in the KIVIPrdInverseLink of the connector, where
  /// a rename looks for the paths to change. Without `add`, removes it there.
  HRESULT EnterWithDepth(KIVIConnector* connector, bool add);

  /// Unregisters the link from its connector. Called when the path changes, and when SetState
  /// removes the path or wants it resolved again.
  virtual void LeaveConnector();

 private:
  // The key of the attribute that stores the path; null or empty when there is none.
  KIVISpecAttrKey* PointingKey();
  KIVISpecAttrKey* ProxyKey() const;
  KIVUnicodeString Path();
  KIVIConnector_var Resolve();

  HRESULT StorePath(KIVISpecAttrKey* key, const KIVUnicodeString& path);
  HRESULT PointAtMissing(const KIVIProduct_var& seenThrough, const KIVUnicodeString& connectorName);
  void ReleaseProxies();
  HRESULT KeepProxyOf(KIVILinkableObject* target, KIVIContainer* container, KIVIProduct* product);
  void TrySubstituteProxyCtorToVCtor(KIVIConnector_var& connector);
};
