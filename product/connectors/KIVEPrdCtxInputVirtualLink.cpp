/*
 * Gives contextual inputs two abilities: pointing at a virtual connector through a path attribute,
 * with the inverse link kept in step, and handing out the proxy held in "_ToProxy". Both work on
 * the attributes of the input and report a missing attribute as a failure.
 */
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIObjectCacheAccess.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/paths/KIVPrdVirtualLinkAdapter.h"

/// Lets a contextual input point at a virtual connector, by a path in "_TechnoPath".
class KIVEPrdCtxInputVirtualLink final : public KIVPrdVirtualLinkAdapter {
  KIV_CLASS(KIVEPrdCtxInputVirtualLink)

 public:
  HRESULT GetPointingAttributeKey(KIVISpecAttrKey*& key) override {
    KIVISpecAttrKey* const path = kPrdKeys.PRDCTXINPUT_TechnoPath;
    // An input without the attribute gets a null key together with E_FAIL.
    key = KIVISpecAttrAccess_var(this)->HasAttribute(path) ? path : nullptr;
    return key ? S_OK : E_FAIL;
  }

  HRESULT ManagePointedInverseLink(KIVIConnector* connector, long stamp,
                                   unsigned char add) override {
    if (!connector) return E_INVALIDARG;
    const HRESULT result =
        KIVPrdVirtualLinkAdapter::ManagePointedInverseLink(connector, stamp, add);
    // Runs even if the adapter's step failed. The caller gets this result when a link is added and
    // the adapter's result when one is taken away.
    const HRESULT entered = EnterWithDepth(connector, add);
    return add ? entered : result;
  }
};

KIV_DEFINE_CLASS(KIVEPrdCtxInputVirtualLink, KIVPrdVirtualLinkAdapter, KIVDataExtension,
                 "PRDCTXINPUT")
KIV_TIE(KIVIVirtualLink, KIVEPrdCtxInputVirtualLink)
KIV_TIE(KIVIPLMVirtualLink, KIVEPrdCtxInputVirtualLink)

/// Hands out the proxy that stands for the target of a contextual input while that is not loaded.
class KIVEPrdCxObjectCacheAccess final : public KIVIObjectCacheAccess {
  KIV_CLASS(KIVEPrdCxObjectCacheAccess)

 public:
  // S_FALSE means that the input has the attribute but no proxy in it; E_FAIL means no attribute,
  // or a value that gives no object. The output is set only with S_OK.
  HRESULT GetCachedObject(KIVBaseUnknown_var& proxy, int, int) override {
    const KIVISpecAttrAccess_var attributes(this);
    KIVISpecAttrKey* const key = attributes->GetAttrKey("_ToProxy");
    if (!key) return E_FAIL;
    if (!attributes->HasValue(key)) return S_FALSE;
    const KIVISpecObject_var held = attributes->GetSpecObject(key);
    if (!held) return E_FAIL;
    proxy = held;
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVEPrdCxObjectCacheAccess, KIVBaseUnknown, KIVCodeExtension, "PRDCTXINPUT")
KIV_TIE(KIVIObjectCacheAccess, KIVEPrdCxObjectCacheAccess)
