// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/context/KIVPrdCtxLinkServices.h"
#include "product/context/KIVPrdCxModification.h"
#include "product/context/KIVPrdInputAdapter.h"
#include "product/context/KIVPrdInputProxy.h"
#include "product/context/KIVPrdProxyServices.h"
#include "product/context/KIVPrsProxyServices.h"
#include "product/context/PrdContextDocuments.h"
#include "product/context/PrdProxyCounting.h"

KIV_DEFINE_CLASS(KIVPrdInputAdapter, KIVPrdRelayUserUpdate, KIVDataExtension)

int KIVPrdInputAdapter::Update(const KIVBaseUnknown_var&) { return 0; }

HRESULT KIVPrdInputAdapter::SetObject(KIVILinkableObject*, KIVIConnectable*) { return E_NOTIMPL; }

void KIVPrdInputAdapter::RestoreUpdate() {}

HRESULT KIVPrdInputAdapter::GetPublisher(KIVIPrdObjectPublisher**, KIVUnicodeString&, int*) {
  return E_NOTIMPL;
}

void KIVPrdInputAdapter::OnGeometryChanged(KIVIConnector*, KIVNotification*) {}

void KIVPrdInputAdapter::OnConnectorRemoved(KIVIConnector*) {}

void KIVPrdInputAdapter::OnSoftState(KIVIConnector*, KIVIProduct*) {}

void KIVPrdInputAdapter::OnRigidState(KIVIConnector*, KIVIProduct*) {}

void KIVPrdInputAdapter::OnInit(KIVIConnector*) {}

HRESULT KIVPrdInputAdapter::GetObject(KIVBaseUnknown*&) { return E_NOTIMPL; }

HRESULT KIVPrdInputAdapter::SetObject(KIVBaseUnknown*) { return E_NOTIMPL; }

HRESULT KIVPrdInputAdapter::SetObject(KIVIPrdObjectPublisher*, KIVUnicodeString&) {
  return E_NOTIMPL;
}

void KIVPrdInputAdapter::WarnOrDelete(KIVBaseUnknown*) {}

void KIVPrdInputAdapter::Reconnect() {}

void KIVPrdInputAdapter::GetInformation(KIVUnicodeString&, KIVUnicodeString&, KIVUnicodeString&) {}

HRESULT KIVPrdProxyServices::CreateProxy(KIVILinkableObject_var, KIVIProduct*, KIVIContainer_var,
                                         KIVILinkableObject**) {
  return E_NOTIMPL;
}

HRESULT KIVPrdProxyServices::AddProxyToFeature(KIVILinkableObject_var, KIVIProduct*,
                                               KIVIContainer_var, KIVISpecAttrAccess_var,
                                               KIVISpecAttrKey*, unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdProxyServices::StoreProxy(KIVISpecAttrAccess*, KIVILinkableObject_var,
                                        KIVISpecAttrKey*, unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdProxyServices::StoreHasProxy(KIVISpecAttrAccess*) { return E_NOTIMPL; }

HRESULT KIVPrdProxyServices::GetProxyReferenceObject(KIVISpecAttrAccess*, KIVIProxyObject*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdProxyServices::RemoveProxy(KIVISpecAttrAccess*, unsigned char) { return E_NOTIMPL; }

HRESULT KIVPrdProxyServices::RemoveAProxyInList(KIVISpecAttrAccess*, int) { return E_NOTIMPL; }

void KIVPrdProxyServices::ClearProxies() {}

void KIVPrdProxyServices::TotallyRemoveProxyForCtxInput(KIVISpecAttrAccess_var) {}

HRESULT KIVPrdProxyServices::GetCtorFromProxyCtor(KIVIConnector*, KIVIConnector*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdProxyServices::GetProxyObjectFromCtor(KIVIConnector*, KIVIProxyObject*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdProxyServices::CreateProxyForConnector(KIVISpecAttrAccess*, KIVISpecAttrKey*, int,
                                                     KIVBaseUnknown**) {
  return E_NOTIMPL;
}

HRESULT KIVPrdProxyServices::CreateCtorProxyForPublication(KIVISpecObject*, KIVIPrdObjectPublisher*,
                                                           KIVUnicodeString, KIVIConnector*&) {
  return E_NOTIMPL;
}

void KIVPrdProxyServices::AddProxyAndContainer(KIVIConnector_var, const KIVIContainer_var&,
                                               KIVISpecObject_var) {}

int KIVPrdProxyServices::CheckConsistencyOfProxyAndConnector(KIVISpecAttrAccess_var,
                                                             KIVListValKIVBaseUnknown_var&) {
  return 2;
}

int KIVPrdProxyServices::CheckAndCleanProxy(KIVISpecAttrAccess_var) { return 2; }

void KIVPrdProxyServices::GetImpactedCFForReprox(KIVIProduct*, KIVIProduct*,
                                                 KIVListValKIVBaseUnknown_var&) {}

void KIVPrdProxyServices::ReproxAfterReplace(KIVIProduct*, KIVIProduct*,
                                             KIVListValKIVBaseUnknown_var&) {}

HRESULT KIVPrdProxyServices::ProxifyOnTheFly_ConnectorsFamily(KIVISpecAttrAccess*, KIVIProduct*) {
  return E_NOTIMPL;
}

HRESULT KIVPrdProxyServices::ProxifyOnTheFly_Product(KIVIProduct*) { return E_NOTIMPL; }

HRESULT KIVPrsProxyServices::GetCtorProxyCont(KIVIProduct*, unsigned char, KIVIContainer*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrsProxyServices::GetProxyLinkCount(const KIVDocument*, const KIVIDocId*, int&) {
  return E_NOTIMPL;
}

HRESULT AddRefAProxy(KIVIProxyObject*) { return E_NOTIMPL; }

HRESULT ReleaseAProxy(const KIVISpecAttrAccess_var&, const KIVISpecAttrKey_var&, const int&) {
  return E_NOTIMPL;
}

HRESULT ReleaseAllProxies(const KIVISpecAttrAccess_var&, const KIVISpecAttrKey_var&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdCtxLinkServices::ChangeContext(KIVIProduct_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdCxModification, KIVSpecModification, KIVImplementation)

KIVPrdCxModification::KIVPrdCxModification(KIVBaseUnknown*, int) {}

KIV_DEFINE_CLASS(KIVPrdInputProxy, KIVSpecProxy, KIVImplementation)

KIVPrdInputProxy::KIVPrdInputProxy() {}

KIVPrdInputProxy::KIVPrdInputProxy(KIVILinkableObject_var, KIVIContainer_var) {}

KIVDocument* GetDocumentPointedByNthCtxRepo(int, KIVBaseUnknown*) { return nullptr; }
