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

// The three SetObject overloads here answer E_NOTIMPL, which FAILED recognises, so a caller can
// tell that the input has not taken the target.
HRESULT KIVPrdInputAdapter::SetObject(KIVILinkableObject*, KIVIConnectable*) { return E_NOTIMPL; }

void KIVPrdInputAdapter::RestoreUpdate() {}

// The out parameters keep what the caller put there, so they mean nothing after this answer.
HRESULT KIVPrdInputAdapter::GetPublisher(KIVIPrdObjectPublisher**, KIVUnicodeString&, int*) {
  return E_NOTIMPL;
}

// This event and the four after it are accepted without any effect on the input.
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

// The product is passed by reference, but comes back as it was.
HRESULT KIVPrdCtxLinkServices::ChangeContext(KIVIProduct_var&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVPrdCxModification, KIVSpecModification, KIVImplementation)

KIVPrdCxModification::KIVPrdCxModification(KIVBaseUnknown*, int) {}

// The answer is null for every index and object, so a caller must test it before using the
// document.
KIVDocument* GetDocumentPointedByNthCtxRepo(int, KIVBaseUnknown*) { return nullptr; }
