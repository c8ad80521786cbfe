// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/paths/KIVGeoSynchronizeAdapter.h"
#include "product/paths/KIVPrdGeoSynchronizeServices.h"
#include "product/paths/KIVPrdProxyConnector.h"
#include "product/paths/KIVPrdTechnoLinks.h"
#include "product/paths/KIVPrdVCtorsServices.h"
#include "product/paths/KIVPrdVirtualLinkAdapter.h"
#include "product/paths/KIVProdUndoConnector.h"

// E_NOTIMPL is a failing HRESULT, so SUCCEEDED is false for it. The bodies leave their parameters
// unnamed and cannot touch them: what a caller put into an out parameter is still there
// afterwards. Test the result before reading it.
KIV_DEFINE_CLASS(KIVPrdVirtualLinkAdapter, KIVBaseUnknown, KIVDataExtension)

HRESULT KIVPrdVirtualLinkAdapter::GetProxyAttributeKey(KIVISpecAttrKey*&) const {
  return E_NOTIMPL;
}

HRESULT KIVPrdVirtualLinkAdapter::GetUpdateStamp(int&) { return E_NOTIMPL; }

// The two overloads differ in the number of arguments, six here and five in the next one, so a
// call with several nullptr arguments still picks one of them without doubt.
HRESULT KIVPrdVirtualLinkAdapter::SetVirtualConnector(KIVILinkableObject*, KIVIConnectable*,
                                                      unsigned char, KIVIContainer*, KIVIProduct*,
                                                      KIVIProxyObject*) {
  return E_NOTIMPL;
}

HRESULT KIVPrdVirtualLinkAdapter::SetVirtualConnector(KIVIConnector*, unsigned char, KIVIContainer*,
                                                      KIVIProduct*, KIVIProxyObject*) {
  return E_NOTIMPL;
}

// The return type has no room for an error, so 0 reads as a plain "no", for a null connector as
// for a real one.
unsigned char KIVPrdVirtualLinkAdapter::IsPointingTo(KIVIConnector*) { return 0; }

HRESULT KIVPrdVirtualLinkAdapter::GetVirtualConnector(KIVIConnector*&, unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdVirtualLinkAdapter::SetState(KIVPrsVirtualLinkState) { return E_NOTIMPL; }

HRESULT KIVPrdVirtualLinkAdapter::ReplaceConnectorSubPath(const KIVUnicodeString&,
                                                          const KIVUnicodeString&, unsigned char,
                                                          int) {
  return E_NOTIMPL;
}

HRESULT KIVPrdVirtualLinkAdapter::ManagePointedInverseLink(KIVIConnector*, long, unsigned char) {
  return E_NOTIMPL;
}

HRESULT KIVPrdVirtualLinkAdapter::GetState(KIVPrsVirtualLinkState&) { return E_NOTIMPL; }

// The string keeps its old content and is not emptied, so an empty string cannot serve as the sign
// of a failed call.
HRESULT KIVPrdVirtualLinkAdapter::GetFullPath(KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVPrdVirtualLinkAdapter::SetFullPath(const KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVPrdVirtualLinkAdapter::GetPrivatePath(KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVPrdVirtualLinkAdapter::SetPrivatePath(const KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVPrdVirtualLinkAdapter::GetPublicPath(KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVPrdVirtualLinkAdapter::SetPublicPath(const KIVUnicodeString&) { return E_NOTIMPL; }

HRESULT KIVPrdVirtualLinkAdapter::GetDepth(int&) { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVGeoSynchronizeAdapter, KIVBaseUnknown, KIVDataExtension)

HRESULT KIVGeoSynchronizeAdapter::RetrievePointedObject(KIVILinkableObject*&) { return E_NOTIMPL; }

// Neither a result nor a changed argument tells the caller that the call had no effect.
void KIVGeoSynchronizeAdapter::ResetGeoWasChecked(int) {}

unsigned char KIVGeoSynchronizeAdapter::IsPointedAGeometry(KIVILinkableObject*) { return 0; }

// A caller that starts with PrsGeoNotComputed still holds PrsGeoNotComputed after the call. The
// same goes for IsSynchronized, so only the HRESULT carries an answer.
HRESULT KIVGeoSynchronizeAdapter::Synchronize(KIVPrsGeoSynchroState&) { return E_NOTIMPL; }

HRESULT KIVGeoSynchronizeAdapter::IsSynchronized(KIVPrsGeoSynchroState&) { return E_NOTIMPL; }

HRESULT KIVGeoSynchronizeAdapter::ManageSynchronizationWhenBroken(KIVILinkableObject*) {
  return E_NOTIMPL;
}

void KIVGeoSynchronizeAdapter::UnsetSynchronizationStatus(unsigned char, int) {}

unsigned char KIVGeoSynchronizeAdapter::GetGeometryAvailably() { return 0; }

HRESULT KIVPrdVCtorsServices::BreakVirtualLinks(KIVIProduct*, unsigned char, unsigned char,
                                                unsigned char) {
  return E_NOTIMPL;
}

// The pointer to the list is not set, not even to null. A caller that releases the list afterwards
// has to start with a null pointer.
HRESULT KIVPrdVCtorsServices::GetListConnectors(KIVISpecAttrAccess*,
                                                KIVListValKIVBaseUnknown_var*&) {
  return E_NOTIMPL;
}

HRESULT KIVPrdVCtorsServices::ManageVCtorsCBModifGeo(KIVIProduct*, int) { return E_NOTIMPL; }

HRESULT KIVPrdVCtorsServices::RemoveProxyForVCtor(KIVIConnector*) { return E_NOTIMPL; }

HRESULT KIVPrdVCtorsServices::RemoveVCtors(KIVIProduct*) { return E_NOTIMPL; }

HRESULT KIVPrdVCtorsServices::SetVirtualConnector(KIVISpecAttrAccess*, KIVIConnector*,
                                                  unsigned char, KIVIContainer*, KIVIProduct*,
                                                  KIVIProxyObject*) {
  return E_NOTIMPL;
}

// The handle comes by value, so a call makes a handle of its own and drops it on return, although
// the body does not use it.
HRESULT KIVPrdGeoSynchronizeServices::IsCtorCacheReset(KIVIPrdGeoSynchronize_var) {
  return E_NOTIMPL;
}

HRESULT KIVPrdGeoSynchronizeServices::ResetGeoWasChecked(KIVIPrdGeoSynchronize_var) {
  return E_NOTIMPL;
}

// The constructor drops both arguments: neither the connector nor the number reaches the object
// through this body.
KIV_DEFINE_CLASS(KIVProdUndoConnector, KIVSpecModification, KIVImplementation)

KIVProdUndoConnector::KIVProdUndoConnector(KIVIConnector*, int) {}

KIV_DEFINE_CLASS(KIVPrdProxyConnector, KIVBaseUnknown, KIVImplementation)

HRESULT KIVPrdProxyConnector::CreateProxyConnector(KIVIConnector*, KIVIProxyObject*,
                                                   KIVPrdProxyConnector*&) {
  // No object is made and the last argument is not set, so the caller has nothing to release.
  return E_NOTIMPL;
}

HRESULT KIVPrdProxyConnector::GetConnector(KIVIConnector*&) { return E_NOTIMPL; }

HRESULT KIVPrdProxyConnector::GetProxyObject(KIVIProxyObject*&) { return E_NOTIMPL; }
