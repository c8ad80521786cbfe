/*
 * Takes virtual connectors away from a product, detaches the links that end at them, and points a
 * link at another connector. The functions that start from a product reach its connectors through
 * its manager and change nothing when it has none. Those that start from a connector find the
 * links through PrdListDatedLinks, which depends on the inverse links entered at that connector.
 * The undo record reuses RemoveVCtors for the instances of its product.
 */
#include "product/paths/KIVPrdVCtorsServices.h"

#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "product/events/KIVPrdSmallRecords.h"
#include "product/interfaces/KIVIDatedInverseLinks.h"
#include "product/interfaces/KIVIPrdVCtorsMngr.h"
#include "product/interfaces/KIVIVirtualLink.h"
#include "product/model/PrdRecordForUndo.h"
#include "product/model/PrdWalks.h"
#include "product/paths/KIVPrdVConnector.h"
#include "product/pointing/KIVPrdProxyServices.h"

namespace {

/// The manager of the product's virtual connectors. Empty for most products, which never had a
/// virtual connector. The functions of this source run for whole structures, and must not make a
/// manager on each product.
KIVIPrdVCtorsMngr_var ManagerOf(KIVIProduct* product) {
  return KIVIPrdVCtorsMngr_var::Existing(product);
}

// Puts the links that end at the connector in the unresolved state. A link that refuses does not
// stop the loop: the others are still detached, and the result is E_FAIL.
HRESULT BreakLinksTo(KIVIConnector* connector) {
  HRESULT result = S_OK;
  for (const KIVIVirtualLink_var link : PrdListDatedLinks(connector)) {
    if (link && link->SetState(KIVVirtualLinkUnresolved) != S_OK) result = E_FAIL;
  }
  return result;
}

class VirtualConnectorsRecord final : public KIVPrdSmallRecord {
 public:
  explicit VirtualConnectorsRecord(KIVISpecObject_var product) : m_product(std::move(product)) {}

  // Undo and redo both come down to removing the connectors, because those made before the step
  // remember geometry from the other side of it.
  void Redo() override { Refuse(); }
  void Refuse() override {
    PrdForEachInstance(m_product, [](const KIVIProduct_var& instance) {
      (void)KIVPrdVCtorsServices::RemoveVCtors(instance);
    });
  }

 private:
  const KIVISpecObject_var m_product;
};

}  // namespace

HRESULT KIVPrdVCtorsServices::BreakVirtualLinks(KIVIProduct* product, unsigned char breakLinks,
                                                unsigned char removeProxies,
                                                unsigned char clearManager) {
  if (!product) return E_INVALIDARG;
  const KIVIPrdVCtorsMngr_var manager = ManagerOf(product);
  // Without a manager there is nothing to clear, so a caller that wants it cleared gets S_OK.
  // Other callers learn from S_FALSE that no connector was found.
  if (!manager) return clearManager ? S_OK : S_FALSE;

  KIVListValKIVBaseUnknown_var connectors;
  HRESULT result = manager->ListConnectors(connectors, PrdVirtualConnectors);
  for (const KIVPrdVConnector_var connector : connectors) {
    connector->WarnOfRemoval();
    result = connector->SetTargetLost(1);
    // Proxies go before the links are broken. A link set to unresolved leaves its connector, and
    // RemoveProxyForVCtor could then no longer find it there.
    if (removeProxies) result = RemoveProxyForVCtor(connector);
    if (breakLinks) result = BreakLinksTo(connector);
  }
  return clearManager ? manager->RemoveVirtualConnectors() : result;
}

HRESULT KIVPrdVCtorsServices::GetListConnectors(KIVISpecAttrAccess* link,
                                                KIVListValKIVBaseUnknown_var*& connectors) {
  if (!link) return E_INVALIDARG;
  // Made before the link is tested for its interface, so the caller has a list even after
  // E_NOINTERFACE.
  if (!connectors) connectors = new KIVListValKIVBaseUnknown_var;
  const KIVIVirtualLink_var virtualLink(link);
  if (!virtualLink) return E_NOINTERFACE;
  KIVIConnector_var connector;
  const HRESULT result = virtualLink->GetVirtualConnector(connector.Out(), /*substituteProxies=*/1);
  if (connector) connectors->Append(connector);
  return result;
}

HRESULT KIVPrdVCtorsServices::ManageVCtorsCBModifGeo(KIVIProduct* product, int mode) {
  if (!product) return E_INVALIDARG;
  const KIVIPrdVCtorsMngr_var manager = ManagerOf(product);
  // The manager counts its modes from 1: stop 0, start 1 and restart 2 are passed as 1, 2 and 3.
  // Another mode is ignored, still with S_OK.
  if (manager && mode >= 0 && mode <= 2) (void)manager->ManageCBModifGeo(mode + 1);
  return S_OK;
}

HRESULT KIVPrdVCtorsServices::RemoveProxyForVCtor(KIVIConnector* connector) {
  if (!connector) return E_INVALIDARG;
  if (!connector->Answers<KIVIDatedInverseLinks>()) return E_NOINTERFACE;
  HRESULT result = S_OK;
  for (const KIVISpecAttrAccess_var owner : PrdListDatedLinks(connector)) {
    // A feature holds its proxies either in a list or as a single value. The list is tried first,
    // and the single value only when that fails.
    result = KIVPrdProxyServices::RemoveProxy(owner, /*list=*/1);
    if (FAILED(result)) result = KIVPrdProxyServices::RemoveProxy(owner, /*list=*/0);
  }
  return result;
}

HRESULT KIVPrdVCtorsServices::RemoveVCtors(KIVIProduct* product) {
  if (!product) return E_INVALIDARG;
  if (const KIVIPrdVCtorsMngr_var manager = ManagerOf(product)) {
    (void)manager->RemoveVirtualConnectors();
  }
  return S_OK;
}

HRESULT KIVPrdVCtorsServices::SetVirtualConnector(KIVISpecAttrAccess* link,
                                                  KIVIConnector* connector, unsigned char makeProxy,
                                                  KIVIContainer* container, KIVIProduct* product,
                                                  KIVIProxyObject*) {
  if (!link || !connector) return E_INVALIDARG;
  KIVIConnector_var pointed(connector);
  KIVIProxyObject_var proxy;
  // A connector that is not virtual may stand for a proxy. The link must then point at the virtual
  // connector behind it, and S_FALSE says that there is none. The proxy handed on is the one found
  // here, not the last argument, which is not used.
  if (!connector->Answers<KIVIVirtualConnector>()) {
    if (FAILED(KIVPrdProxyServices::GetCtorFromProxyCtor(connector, pointed.Out()))) return S_FALSE;
    (void)KIVPrdProxyServices::GetProxyObjectFromCtor(connector, proxy.Out());
  }
  const KIVIVirtualLink_var virtualLink(link);
  if (!virtualLink) return E_NOINTERFACE;
  return virtualLink->SetVirtualConnector(pointed, makeProxy, container, product, proxy);
}

void PrdRenewVirtualConnectors(const KIVISpecObject_var& product) {
  const auto record = KIVNew<VirtualConnectorsRecord>(product);
  // The first removal happens here, at once. The record repeats it when the step is undone or
  // redone.
  record->Redo();
  PrdRecordForUndo(product, record);
}
