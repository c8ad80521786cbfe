// Features that have proxies: they release them when they are removed, and list them on request.

#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecAttrKey.h"
#include "platform/feature/KIVISpecObject.h"
#include "platform/feature/KIVSpecLifeCycleObjectExt.h"
#include "product/interfaces/KIVIObjectCacheAccess.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/paths/PrdLinkRegistration.h"
#include "product/pointing/PrdProxyCounting.h"

// Gives back the proxies of a connector feature as part of its removal.
class KIVPrdConnectorsFamilyRemove final : public KIVSpecLifeCycleObjectExt {
  KIV_CLASS(KIVPrdConnectorsFamilyRemove)

 public:
  void remove(int mode) override {
    // Comes before the base class removes the feature, because it works on an attribute of that
    // feature. Modes other than 0 keep the proxies.
    if (mode == 0) PrdGiveBackProxies(this, kPrdKeys.CONNECTORSFAMILY_ToProxies);
    KIVSpecLifeCycleObjectExt::remove(mode);
  }
};

KIV_DEFINE_CLASS(KIVPrdConnectorsFamilyRemove, KIVSpecLifeCycleObjectExt, KIVCodeExtension,
                 "CONNECTORSFAMILY")
KIV_TIE(LifeCycleObject, KIVPrdConnectorsFamilyRemove)

class KIVPrdInputProxyRemove final : public KIVSpecLifeCycleObjectExt {
  KIV_CLASS(KIVPrdInputProxyRemove)

 public:
  void remove(int mode) override {
    // Unlike the proxy, the registration is given up in every mode, so that no connector or path
    // place goes on listing a removed link.
    if (const auto registration = KIVIPrdLinkRegistration_var::Existing(this)) {
      registration->Leave();
    }
    if (mode == 0) PrdGiveBackProxies(this, kPrdKeys.PRDCTXINPUT_ToProxy);
    KIVSpecLifeCycleObjectExt::remove(mode);
  }
};

KIV_DEFINE_CLASS(KIVPrdInputProxyRemove, KIVSpecLifeCycleObjectExt, KIVCodeExtension, "PRDCTXINPUT")
KIV_TIE(LifeCycleObject, KIVPrdInputProxyRemove)

class KIVEPubObjectCacheAccess final : public KIVIObjectCacheAccess {
  KIV_CLASS(KIVEPubObjectCacheAccess)

 public:
  // Reports the stored proxy and creates none. `proxy` is written only together with S_OK, so a
  // caller has to compare with S_OK: S_FALSE also passes SUCCEEDED.
  HRESULT GetCachedObject(KIVBaseUnknown_var& proxy, int, int) override {
    const KIVISpecAttrAccess_var publication(this);
    if (!publication->HasAttribute(kPrdKeys.PUBLISHING_ToProxy)) return E_FAIL;
    // An attribute without a value is a normal state and gives S_FALSE. E_FAIL means that the
    // attribute does not exist, or that it has a value but yields no object.
    if (!publication->HasValue(kPrdKeys.PUBLISHING_ToProxy)) return S_FALSE;
    const KIVBaseUnknown_var kept = publication->GetObject(kPrdKeys.PUBLISHING_ToProxy);
    if (!kept) return E_FAIL;
    // a parameter in the same document needs no proxy
    if (!kept->Answers<KIVIProxyObject>()) return S_FALSE;
    proxy = kept;
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEPubObjectCacheAccess, KIVBaseUnknown, KIVCodeExtension, "PUBLISHING")
KIV_TIE(KIVIObjectCacheAccess, KIVEPubObjectCacheAccess)
