/*
 * Finds or makes the container for a product's proxies, and counts the proxies of a document that
 * point into another one. Both look containers up by name in a document, and a container that is
 * not found means failure, unless GetCtorProxyCont may create it. The count covers two containers:
 * the one that GetCtorProxyCont hands out and KIVProdCont.
 */
#include "product/pointing/KIVPrsProxyServices.h"

#include "platform/document/KIVDocIdServices.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVInit.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/PrdRoots.h"

namespace {

constexpr char kProxyContainer[] = "KIVCtorProxyCont";

KIVIContainer_var CreateProxyContainer(KIVDocument* document) {
  const KIVIContainer_var container =
      KIVCreateApplicativeContainer(document, kProxyContainer, "KIVFeatCont", kProxyContainer);
  if (!container) return nullptr;
  if (const KIVInit_var init = container) init->Init(1);
  document->AddTransactionsOnNewContainers(container);
  return container;
}

/// Adds to `count` how many proxies in the container `name` point into the document `pointed`.
HRESULT CountProxyLinksInContainer(const KIVDocument* document, const KIVIDocId* pointed,
                                   const char* name, int& count) {
  const KIVIContainer_var container =
      KIVGetApplicativeContainer(const_cast<KIVDocument*>(document), name);
  if (!container) return E_FAIL;
  container->VisitMembers("KIVIProxyObject", [&](KIVBaseUnknown* proxy) {
    count += KIVDocIdServices::AreEqual(pointed, GetPointedDocId(KIVIProxyObject_var(proxy)));
    return true;
  });
  return S_OK;
}

}  // namespace

HRESULT KIVPrsProxyServices::GetCtorProxyCont(KIVIProduct* product, unsigned char create,
                                              KIVIContainer*& container) {
  if (!product) return E_POINTER;
  // The document is that of the reference product, so all instances of one reference get the same
  // container.
  KIVDocument* const document = PrdDocumentOf(product->GetReferenceProduct());
  if (!document) return E_FAIL;
  KIVIContainer_var found = KIVGetApplicativeContainer(document, kProxyContainer);
  if (!found && create) found = CreateProxyContainer(document);
  container = found.Detach();
  return container ? S_OK : E_FAIL;
}

HRESULT KIVPrsProxyServices::GetProxyLinkCount(const KIVDocument* document,
                                               const KIVIDocId* pointed, int& count) {
  count = 0;
  if (!document || !pointed) return E_FAIL;
  HRESULT result = S_OK;
  for (const char* name : {kProxyContainer, "KIVProdCont"}) {
    // A container that is not found does not end the loop. With no kProxyContainer and three
    // matching proxies in KIVProdCont, `count` is 3 and the result E_FAIL. So after a failure the
    // count may be partial.
    if (FAILED(CountProxyLinksInContainer(document, pointed, name, count))) result = E_FAIL;
  }
  return result;
}
