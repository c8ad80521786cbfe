// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/links/KIVPrdLinkUndoRedo.h"
#include "product/links/KIVPrdManagerAdapter.h"
#include "product/links/KIVPrdObjectServices.h"
#include "product/links/PrdLinkServices.h"

KIV_DEFINE_CLASS(KIVPrdManagerAdapter, KIVBaseUnknown, KIVDataExtension)

HRESULT KIVPrdManagerAdapter::ListConnectionRoles(KIVListValKIVUnicodeString*&) {
  return E_NOTIMPL;
}

void KIVPrdManagerAdapter::AddConnectionRole(const KIVUnicodeString&, const KIVUnicodeString&,
                                             const KIVUnicodeString&, unsigned char, KIVAttrInOut) {
}

void KIVPrdManagerAdapter::RemoveConnectionRole(const KIVUnicodeString&) {}

HRESULT KIVPrdManagerAdapter::GetAllPrdLinks(KIVListValKIVBaseUnknown_var*&) { return E_NOTIMPL; }

HRESULT KIVPrdManagerAdapter::GetPrdLink(const KIVUnicodeString&, KIVIPrdLink*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdManagerAdapter::ListRoles(KIVListValKIVUnicodeString*&) { return E_NOTIMPL; }

HRESULT KIVPrdManagerAdapter::GetPrdLinkList(const KIVUnicodeString&,
                                             KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdManagerAdapter::ListLinkRoles(KIVListValKIVUnicodeString*&) { return E_NOTIMPL; }

HRESULT KIVPrdManagerAdapter::SetPrdLink(const KIVUnicodeString&, KIVIPrdLink*&, unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdManagerAdapter::UnsetLinkValue(const KIVUnicodeString&, unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdManagerAdapter::ListPrdLinks(KIVListValKIVBaseUnknown_var*&) { return E_NOTIMPL; }

int KIVPrdManagerAdapter::RemovePrdLink(const KIVUnicodeString&, KIVIPrdLink*) { return 0; }

void KIVPrdManagerAdapter::AddLinkRole(const KIVUnicodeString&, const KIVUnicodeString&,
                                       const KIVUnicodeString&, unsigned char, KIVAttrInOut) {}

void KIVPrdManagerAdapter::RemoveLinkRole(const KIVUnicodeString&) {}

HRESULT KIVPrdManagerAdapter::ListPrdConnections(KIVListValKIVBaseUnknown_var*&, const IID&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdManagerAdapter::GetPrdConnection(const KIVUnicodeString&, KIVIPrdConnection*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdManagerAdapter::GetPrdConnectionList(const KIVUnicodeString&,
                                                   KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

int KIVPrdManagerAdapter::RemovePrdConnection(KIVIPrdConnection*, const KIVUnicodeString*) {
  return 0;
}

HRESULT KIVPrdManagerAdapter::SetPrdConnection(const KIVUnicodeString&, KIVIPrdConnection*&,
                                               unsigned char, unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdManagerAdapter::UnsetConnectionValue(const KIVUnicodeString&, unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrsLinkServices::ReturnPublicationOrConnector(KIVBaseUnknown*, KIVILinkableObject*,
                                                         KIVBaseUnknown_var&) {
  return E_NOTIMPL;
}

void KIVPrsConnectServices::InvalidateTimeStampsOfDisconnectedPrdLinks(KIVIPrdConnection*) {}

bool IsLinkConnected(KIVIPrdLink_var) { return false; }

void InvalidateModifierStamps(KIVIPrdLink_var) {}

KIVISpecObject* KIVPrdObjectServices::GetProductOfObject(KIVBaseUnknown*) { return nullptr; }

void KIVPrdObjectServices::GetReferenceObject(KIVBaseUnknown*, KIVISpecObject_var&) {}

void KIVPrdObjectServices::GetConcreteReferenceObject(KIVISpecObject_var, KIVISpecObject_var&) {}

unsigned char KIVPrdObjectServices::IAmTheReference(KIVISpecObject*) { return 0; }

unsigned char KIVPrdObjectServices::HeIsMyAncestor(KIVISpecObject*, KIVISpecObject*) { return 0; }

HRESULT KIVPrdObjectServices::RecursiveSearchInstance(KIVISpecObject*, KIVISpecObject*,
                                                      KIVISpecObject*&) {
  return E_NOTIMPL;
}

KIVISpecObject_var KIVPrdObjectServices::FindInstanceObject(KIVISpecObject_var,
                                                            KIVISpecObject_var) {
  return {};
}

HRESULT KIVPrdObjectServices::ListPrdConnections(KIVBaseUnknown_var,
                                                 KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

KIV_DEFINE_CLASS(KIVPrdLinkUndoRedo, KIVSpecModification, KIVImplementation)

KIVPrdLinkUndoRedo::KIVPrdLinkUndoRedo(KIVISpecObject_var) {}
