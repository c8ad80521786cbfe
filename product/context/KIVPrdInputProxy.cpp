#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/exchange/KIVIAccessReferenceObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIProxyFactory.h"
#include "platform/feature/KIVSpecProxy.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "platform/system/KIVObject.h"
#include "product/interfaces/KIVIPrdContextInput.h"

/// The proxy of a contextual input.
class KIVPrdInputProxy final : public KIVSpecProxy {
  KIV_CLASS(KIVPrdInputProxy)

 public:
  /// An empty one, which only computes stamps.
  KIVPrdInputProxy() = default;
  KIVPrdInputProxy(KIVILinkableObject_var target, KIVIContainer_var container)
      : KIVSpecProxy(target, container, "PrdInputProxy") {}

  /// A target that is shown by an instance has the time stamp of the object in the reference.
  _SEQUENCE_octet ComputeTimeStampOnLinkable(const KIVILinkableObject_var& target) override {
    KIVBaseUnknown_var behind;
    if (const KIVIAccessReferenceObject_var access = target) {
      (void)access->GetReferenceObject(behind);
    }
    const KIVILinkableObject_var reference(behind);
    return KIVSpecProxy::ComputeTimeStampOnLinkable(reference ? reference : target);
  }
};

KIV_DEFINE_CLASS(KIVPrdInputProxy, KIVSpecProxy, KIVImplementation)

/// Gives stored proxies the object that computes their stamps.
class KIVPrdInputProxyExt final : public KIVICreateInstance {
  KIV_CLASS(KIVPrdInputProxyExt)

 public:
  HRESULT CreateInstance(void** out) override {
    if (!out) return E_FAIL;
    *out = static_cast<KIVBaseUnknown*>(new KIVPrdInputProxy());
    return S_OK;
  }
};

KIV_DEFINE_CLASS(KIVPrdInputProxyExt, KIVBaseUnknown, KIVCodeExtension, "KIVPrdInputProxy")
KIV_TIE(KIVICreateInstance, KIVPrdInputProxyExt)

/// The proxy of a contextual input stands for the object behind the input's connector.
class KIVPrdCtxInputProxyFactory final : public KIVIProxyFactory {
  KIV_CLASS(KIVPrdCtxInputProxyFactory)

 public:
  HRESULT Reserved() override { return E_NOTIMPL; }

  HRESULT CreateProxy(const KIVIContainer_var& container, KIVIProxyObject*& proxy) override {
    if (!container) return E_POINTER;
    const KIVIPrdContextInput_var input(this);
    KIVBaseUnknown_var object;
    if (!input || FAILED(input->GetObject(object.Out()))) return E_FAIL;
    const KIVIConnector_var connector(object);
    const KIVILinkableObject_var target = connector ? connector->GiveReferenceObject() : nullptr;
    if (!target) return E_FAIL;
    if (SUCCEEDED(IsProxyAlreadyThere(container, target, proxy))) return S_FALSE;
    return KIVNew<KIVPrdInputProxy>(target, container)->CreateFeature(proxy);
  }
};

KIV_DEFINE_CLASS(KIVPrdCtxInputProxyFactory, KIVBaseUnknown, KIVCodeExtension, "PRDCTXINPUT")
KIV_TIE(KIVIProxyFactory, KIVPrdCtxInputProxyFactory)
