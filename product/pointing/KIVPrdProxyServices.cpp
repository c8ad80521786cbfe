#include "product/pointing/KIVPrdProxyServices.h"

#include <vector>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIProxyFactory.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "platform/feature/KIVSpecServices.h"
#include "platform/system/KIVSessionState.h"
#include "product/pointing/KIVPrsProxyServices.h"
#include "product/pointing/PrdProxyCounting.h"

namespace {

/// The name under which the module counts as a user of a proxy. Stored in documents.
constexpr char kProxyUser[] = "RERUDOVARIDEZUDU";

/// Proxies that were taken off the list of their owner, and are released next.
struct ReleasedProxies {
  std::vector<KIVIProxyObject_var> proxies;
};

KIVISpecAttrKey* ProxyKey(KIVISpecAttrAccess* owner, bool list) {
  static const KIVUnicodeString kProxies = "_ToProxies", kProxy = "_ToProxy";
  return owner->GetAttrKey(list ? kProxies : kProxy);
}

/// Whether the owner only shows the proxies of its reference. The reference then uses them, and
/// this owner does not.
bool IsInherited(const KIVBaseUnknown* owner, KIVISpecAttrKey* key) {
  return KIVSpecIsLocalValue(owner, key) == S_FALSE;
}

}  // namespace

HRESULT AddRefAProxy(KIVIProxyObject* proxy) {
  if (!proxy) return E_FAIL;
  proxy->AddRefProxy(kProxyUser);
  return S_OK;
}

HRESULT ReleaseAProxy(const KIVISpecAttrAccess_var& owner, const KIVISpecAttrKey_var& key,
                      const int& position) {
  if (!owner) return E_FAIL;
  const KIVIProxyObject_var proxy(owner->GetObject(key, position));
  if (!proxy) return E_FAIL;
  if (IsInherited(owner, key)) return S_OK;
  const bool isGone = proxy->ReleaseProxy(kProxyUser) == -1;
  if (isGone && key.Get() == ProxyKey(owner, false)) (void)owner->Unset(key);
  return S_OK;
}

HRESULT ReleaseAllProxies(const KIVISpecAttrAccess_var& owner, const KIVISpecAttrKey_var& key) {
  if (!owner) return E_FAIL;
  HRESULT result = S_OK;
  for (int position = 1, size = owner->GetListSize(key); position <= size; ++position) {
    if (FAILED(ReleaseAProxy(owner, key, position))) result = E_FAIL;
  }
  return result;
}

void PrdGiveBackProxies(const KIVISpecAttrAccess_var& owner, const KIVISpecAttrKey_var& key) {
  if (KIVSpecIsLocalValue(owner, key) != S_OK) return;
  (void)ReleaseAllProxies(owner, key);  // a bad entry does not stop the removal
  (void)owner->Unset(key);
}

HRESULT KIVPrdProxyServices::CreateProxy(KIVILinkableObject_var pointed, KIVIProduct* product,
                                         KIVIContainer_var container, KIVILinkableObject** proxy) {
  if (!proxy || *proxy || !pointed || (!product && !container)) return E_INVALIDARG;
  // Test this before a container is made.
  if (!pointed->Answers<KIVIProxyFactory>()) return E_FAIL;
  if (!container && FAILED(KIVPrsProxyServices::GetCtorProxyCont(product, 1, container.Out()))) {
    return E_FAIL;
  }
  KIVIProxyObject_var made;
  if (FAILED(KIVSpecProxyManager::CreateProxyAndRegister(container, pointed, made.Out())) ||
      !made) {
    return E_FAIL;
  }
  *proxy = KIVILinkableObject_var(made).Detach();
  return *proxy ? S_OK : E_NOINTERFACE;
}

HRESULT KIVPrdProxyServices::AddProxyToFeature(KIVILinkableObject_var pointed, KIVIProduct* product,
                                               KIVIContainer_var container,
                                               KIVISpecAttrAccess_var owner, KIVISpecAttrKey* key,
                                               unsigned char list) {
  if (!pointed || (!product && !container) || !owner) return E_INVALIDARG;
  if (!key) key = ProxyKey(owner, list);
  KIVILinkableObject_var proxy;
  if (!key || FAILED(CreateProxy(pointed, product, container, &proxy.Out()))) return E_FAIL;
  return StoreProxy(owner, proxy, key, list);
}

HRESULT KIVPrdProxyServices::StoreProxy(KIVISpecAttrAccess* owner, KIVILinkableObject_var proxy,
                                        KIVISpecAttrKey* key, unsigned char list) {
  if (!owner) return E_INVALIDARG;
  if (!key) key = ProxyKey(owner, list);
  if (!proxy || !key) return E_FAIL;
  if (const HRESULT result = owner->SetSpecObject(key, proxy); FAILED(result)) return result;
  const KIVIProxyObject_var counted(proxy);
  return counted ? AddRefAProxy(counted) : E_NOINTERFACE;
}

HRESULT KIVPrdProxyServices::StoreHasProxy(KIVISpecAttrAccess* owner) {
  return owner ? owner->SetInteger(owner->GetAttrKey("_hasProxies"), 1) : E_INVALIDARG;
}

HRESULT KIVPrdProxyServices::GetProxyReferenceObject(KIVISpecAttrAccess* owner,
                                                     KIVIProxyObject*& proxy) {
  if (!owner) return E_INVALIDARG;
  const KIVBaseUnknown_var value = owner->GetObject(ProxyKey(owner, false));
  if (!value) return E_FAIL;
  proxy = KIVIProxyObject_var(value).Detach();
  return proxy ? S_OK : E_NOINTERFACE;
}

HRESULT KIVPrdProxyServices::RemoveProxy(KIVISpecAttrAccess* owner, unsigned char list) {
  if (!owner) return E_INVALIDARG;
  KIVISpecAttrKey* const key = ProxyKey(owner, list);
  if (!owner->HasValue(key)) return S_OK;
  if (IsInherited(owner, key)) return owner->Unset(key);
  if (!list) {
    const HRESULT result = ReleaseAProxy(owner, key, 0);
    return SUCCEEDED(result) ? owner->Unset(key) : result;
  }

  // Empty the list first. A released proxy can delete itself, and must not stand in the list then.
  std::vector<KIVIProxyObject_var>& released = KIVSessionState<ReleasedProxies>().proxies;
  for (int position = 1, size = owner->GetListSize(key); position <= size; ++position) {
    if (KIVIProxyObject_var proxy = owner->GetObject(key, position)) released.push_back(proxy);
  }
  const HRESULT result = owner->RemoveAll(key);
  if (FAILED(result)) released.clear();
  ClearProxies();
  return result;
}

HRESULT KIVPrdProxyServices::RemoveAProxyInList(KIVISpecAttrAccess* owner, int position) {
  if (!owner) return E_INVALIDARG;
  KIVISpecAttrKey* const key = ProxyKey(owner, true);
  const bool isInherited = IsInherited(owner, key);
  const HRESULT result = ReleaseAProxy(owner, key, position);
  if (FAILED(result)) return result;
  // An owner that only shows the list of its reference is no user of the proxies, and must not
  // become one: RemoveElement would give it a list of its own with the remaining proxies.
  return isInherited ? owner->Unset(key) : owner->RemoveElement(key, position);
}

void KIVPrdProxyServices::ClearProxies() {
  const auto proxies = std::exchange(KIVSessionState<ReleasedProxies>().proxies, {});
  for (const KIVIProxyObject_var& proxy : proxies) proxy->ReleaseProxy(kProxyUser);
}

void KIVPrdProxyServices::TotallyRemoveProxyForCtxInput(KIVISpecAttrAccess_var owner) {
  KIVISpecAttrKey* const key = owner ? ProxyKey(owner, false) : nullptr;
  if (!key || !owner->HasValue(key)) return;
  (void)ReleaseAProxy(owner, key, 0);  // fails for a value that is no proxy
  (void)owner->Unset(key);
}
