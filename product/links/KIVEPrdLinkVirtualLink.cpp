#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/interfaces/KIVIVirtualLinkUpdateStamps.h"
#include "product/links/KIVEPrdLink.h"
#include "product/paths/KIVPrdVirtualLinkAdapter.h"

/// Lets a product link point at a virtual connector. The functions fail while the link stores a
/// plain path, which has no "TimeStamp" step.
class KIVEPrdLinkVirtualLink final : public KIVPrdVirtualLinkAdapter,
                                     public KIVIVirtualLinkUpdateStamps {
  KIV_CLASS(KIVEPrdLinkVirtualLink)
  using Base = KIVPrdVirtualLinkAdapter;

 public:
  HRESULT GetPointingAttributeKey(KIVISpecAttrKey*& key) override {
    const KIVISpecAttrAccess_var attributes(this);
    key = attributes ? attributes->GetAttrKey(kPrdLinkPath) : nullptr;
    return key ? S_OK : E_FAIL;
  }

  HRESULT GetUpdateStamp(int& stamp) override { return Base::GetUpdateStamp(stamp); }

  HRESULT SetVirtualConnector(KIVILinkableObject* target, KIVIConnectable* seenThrough,
                              unsigned char makeProxy, KIVIContainer* container,
                              KIVIProduct* product, KIVIProxyObject* proxy) override {
    return Store([&] {
      return Base::SetVirtualConnector(target, seenThrough, makeProxy, container, product, proxy);
    });
  }

  HRESULT SetVirtualConnector(KIVIConnector* connector, unsigned char makeProxy,
                              KIVIContainer* container, KIVIProduct* product,
                              KIVIProxyObject* proxy) override {
    return Store(
        [&] { return Base::SetVirtualConnector(connector, makeProxy, container, product, proxy); });
  }

  HRESULT GetVirtualConnector(KIVIConnector*& connector, unsigned char substituteProxies) override {
    if (!IsVirtualLinkUsable()) return E_FAIL;
    const HRESULT result = Base::GetVirtualConnector(connector, substituteProxies);
    Link()->OnVirtualPathResolved(connector != nullptr);
    return result;
  }

  /// Adds the link to the objects that point at the connector, or removes it from them. The
  /// connector has two lists of them: one with the stamp of each link, one with the number of
  /// components on its path.
  HRESULT ManagePointedInverseLink(KIVIConnector* connector, long stamp,
                                   unsigned char add) override {
    if (!connector) return E_INVALIDARG;
    if (!IsVirtualLinkUsable()) return E_FAIL;
    const HRESULT result = Base::ManagePointedInverseLink(connector, stamp, add);
    (void)EnterWithDepth(connector, add);  // fails without a path
    return result;
  }

 private:
  KIVEPrdLink_var Link() { return KIVIPrdLink_var(this); }

  HRESULT Store(const std::function<HRESULT()>& write) {
    return IsVirtualLinkUsable() ? Link()->StoreVirtualPath(write) : E_FAIL;
  }

  bool IsVirtualLinkUsable() {
    KIVISpecAttrKey* key = nullptr;
    if (FAILED(GetPointingAttributeKey(key))) return false;
    const KIVISpecAttrAccess_var attributes(this);
    return !attributes->HasValue(key) ||
           attributes->GetString(key).SearchSubString("TimeStamp") >= 0;
  }
};

KIV_DEFINE_CLASS(KIVEPrdLinkVirtualLink, KIVPrdVirtualLinkAdapter, KIVCodeExtension, "PRDLINK")
KIV_TIE(KIVIVirtualLink, KIVEPrdLinkVirtualLink)
KIV_TIE(KIVIVirtualLinkUpdateStamps, KIVEPrdLinkVirtualLink)
