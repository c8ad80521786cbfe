// Puts a connector and its proxy into one KIVPrdProxyConnector, and takes them out again.

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIProxyFactory.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVISpecObject.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdObjectServices.h"
#include "product/paths/KIVPrdVCtorsServices.h"
#include "product/pointing/KIVPrdProxyConnector.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/pointing/PrdProxyCounting.h"
#include "product/publications/PrdPublisher.h"

namespace {

// The proxies are held in an attribute of the same object that holds the connectors.
KIVISpecAttrKey* ProxiesKeyOf(KIVISpecAttrAccess* owner) {
  static const KIVUnicodeString kName = "_ToProxies";
  return owner->GetAttrKey(kName);
}

/// Puts the connector and the proxy into a new KIVPrdProxyConnector. Empty when one of them is
/// missing.
KIVIConnector_var Wrap(const KIVIConnector_var& connector, const KIVIProxyObject_var& proxy) {
  // The result can be ignored because callers look at whether the returned connector is empty.
  KIVPrdProxyConnector_var wrapped;
  (void)KIVPrdProxyConnector::CreateProxyConnector(connector, proxy, wrapped.Out());
  return wrapped;
}

}  // namespace

HRESULT KIVPrdProxyServices::GetCtorFromProxyCtor(KIVIConnector* proxyConnector,
                                                  KIVIConnector*& connector) {
  // A plain connector gives no wrapper and ends in E_FAIL, with the output left as it was. Callers
  // must look at the result before they use the connector.
  const KIVPrdProxyConnector_var wrapper(proxyConnector);
  return wrapper ? wrapper->GetConnector(connector) : E_FAIL;
}

HRESULT KIVPrdProxyServices::GetProxyObjectFromCtor(KIVIConnector* proxyConnector,
                                                    KIVIProxyObject*& proxy) {
  const KIVPrdProxyConnector_var wrapper(proxyConnector);
  return wrapper ? wrapper->GetProxyObject(proxy) : E_FAIL;
}

// Uses one position for two lists: the proxy at position 2 of the proxies belongs to the connector
// at position 2 under `key`. Code that inserts or removes in one list has to keep the other
// aligned.
HRESULT KIVPrdProxyServices::CreateProxyForConnector(KIVISpecAttrAccess* owner,
                                                     KIVISpecAttrKey* key, int position,
                                                     KIVBaseUnknown** connector) {
  if (!owner || !key || !connector) return E_INVALIDARG;
  *connector = nullptr;
  const KIVIProxyObject_var proxy = owner->GetObject(ProxiesKeyOf(owner), position);
  // S_FALSE passes a SUCCEEDED test although the output is null, so callers have to compare with
  // S_OK or test the pointer.
  if (!proxy || proxy->IsDeactivated()) return S_FALSE;
  *connector = KIVBaseUnknown_var(Wrap(owner->GetSpecObject(key, position), proxy)).Detach();
  // The output is also null when there was a proxy but no connector at that position to wrap.
  return *connector ? S_OK : S_FALSE;
}

HRESULT KIVPrdProxyServices::CreateCtorProxyForPublication(KIVISpecObject* connection,
                                                           KIVIPrdObjectPublisher* publisher,
                                                           KIVUnicodeString publicName,
                                                           KIVIConnector*& connector) {
  if (!publisher) return E_INVALIDARG;
  static const KIVUnicodeString kHasProxies = "_hasProxies";
  const KIVISpecAttrAccess_var values(connection);
  // Tests only that the attribute has a value; what the value is does not matter here.
  if (!values || !values->HasValue(values->GetAttrKey(kHasProxies))) return E_FAIL;

  KIVBaseUnknown_var object;
  KIVIProxyObject_var proxy;
  const HRESULT result =
      ResolvePublicationWithProxy(publisher, publicName, object.Out(), proxy.Out());
  if (FAILED(result)) return result;
  KIVIConnector_var published(object);
  // A publication may resolve to something that is not a connector, which is refused here.
  if (!published) return E_NOINTERFACE;
  // Without a proxy, the published connector is handed out unwrapped. Callers thus get either
  // kind, and can tell them apart with GetProxyObjectFromCtor, which fails for the plain one.
  if (proxy) published = Wrap(published, proxy);
  connector = published.Detach();
  return S_OK;
}

// Stores a proxy for the target of the connector at `link`. It returns nothing, so a caller cannot
// tell whether a proxy was stored. The connector is taken by value because it may be replaced
// below by the one inside its wrapper.
void KIVPrdProxyServices::AddProxyAndContainer(KIVIConnector_var connector,
                                               const KIVIContainer_var& container,
                                               KIVISpecObject_var link) {
  const KIVISpecAttrAccess_var owner(link);
  if (!owner || !connector || !link->GetFather()) return;
  KIVIProxyObject_var proxy;
  // A wrapper is taken apart first, so that the steps below work on the real connector, and its
  // proxy serves as the starting value.
  if (const KIVPrdProxyConnector_var wrapper{connector}) {
    (void)wrapper->GetConnector(connector.Out());
    (void)wrapper->GetProxyObject(proxy.Out());
  }
  const KIVIProduct_var product = PrdProductAbove(link);
  // Goes on only when the link lies below a product and the connector belongs to a product as
  // well.
  if (!product || !KIVIProduct_var(connector->GiveAssociatedConnectable())) return;

  // For a virtual connector, this also makes the proxy. For any other, it answers S_FALSE, and the
  // proxy is made below.
  if (KIVPrdVCtorsServices::SetVirtualConnector(owner, connector, /*makeProxy=*/1, container,
                                                product, proxy) != S_FALSE) {
    return;
  }
  // When the target is loaded, the proxy made from it replaces the one from the wrapper, even if
  // none could be made. When it is not loaded, the proxy from the wrapper is kept, as there is
  // nothing to make a new one from.
  if (const KIVILinkableObject_var target = connector->GiveReferenceObject()) {
    KIVILinkableObject_var made;
    if (target->Answers<KIVIProxyFactory>()) {
      (void)CreateProxy(target, product, container, &made.Out());
    }
    proxy = made;
  }
  // The proxy is counted only after it was stored, so a failed store does not raise the count.
  if (proxy && SUCCEEDED(owner->SetSpecObject(ProxiesKeyOf(owner), proxy))) {
    (void)AddRefAProxy(proxy);
  }
}
