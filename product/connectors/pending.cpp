// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/connectors/KIVConnectorEventDispatcher.h"
#include "product/connectors/KIVLightConnector.h"
#include "product/connectors/KIVPrdCacheServices.h"
#include "product/connectors/KIVPrdConnectionServices.h"
#include "product/connectors/KIVPrdCoordSystem.h"
#include "product/connectors/KIVPrdCtorAndPubCheckServices.h"
#include "product/connectors/KIVPrdListCxManager.h"
#include "product/connectors/PrdImpactConditions.h"

KIV_DEFINE_CLASS(KIVConnectorEventDispatcher, KIVCommand, KIVImplementation)

void KIVConnectorEventDispatcher::AddConnection(KIVBaseUnknown*, DispatchType, KIVNotification*) {}

void KIVConnectorEventDispatcher::AddRef(DispatchType) {}

void KIVConnectorEventDispatcher::DispatchEvent(DispatchType) {}

KIVListPtrKIVPrdListCxManager* KIVConnectorEventDispatcher::GetListOfManager() { return nullptr; }

int KIVConnectorEventDispatcher::GetWarningMessageNumber() { return 0; }

void KIVConnectorEventDispatcher::SetWarningMessageNumber(int) {}

void KIVConnectorEventDispatcher::RemoveCBOnEndTransaction() {}

KIVConnectorEventDispatcher* KIVGetConnectorEventDispatcher() { return nullptr; }

void KIVConnectorDispatchEvent(KIVCommand*, int, void*) {}

KIVPrdListCxManager::KIVPrdListCxManager(DispatchType) {}

KIVPrdListCxManager::~KIVPrdListCxManager() = default;

void KIVPrdListCxManager::Append(KIVBaseUnknown*, KIVNotification*) {}

void KIVPrdListCxManager::Dispatch() {}

void KIVPrdListCxManager::Clear() {}

DispatchType KIVPrdListCxManager::GetDispatchType() { return {}; }

void KIVPrdCacheServices::ResetTechnoCacheFromApplication(KIVIConnector*, unsigned char,
                                                          KIVUnicodeString) {}

HRESULT KIVPrdConnectionServices::AddConnector(KIVIPrdConnection*, KIVIConnector*,
                                               const KIVUnicodeString&, unsigned char,
                                               KIVIContainer*) {
  return E_NOTIMPL;
}

void KIVPrdConnectionServices::LaunchConnectionUpgrade(KIVIContainer_var) {}

void KIVPrdConnectionServices::DisciplineConnectionUpgrade(KIVListValKIVBaseUnknown_var) {}

KIVISpecObject_var KIVPrdConnectionServices::UpgradeConnectionLink(KIVIConnection_var,
                                                                   KIVISpecAttrAccess_var,
                                                                   KIVISpecObject_var, int) {
  return {};
}

void KIVPrdConnectionServices::UpgradeConnectorLink(KIVISpecObject_var, KIVIConnection_var) {}

HRESULT KIVPrdConnectionServices::SetConnectionsPublic(KIVIPrdDiscipline*) { return E_NOTIMPL; }

void KIVPrdConnectionServices::SmartSynchroCtorsFamily(KIVListValKIVBaseUnknown_var) {}

unsigned char KIVPrdCtorAndPubCheckServices::GetCheckOnePub() { return 0; }

void KIVPrdCtorAndPubCheckServices::SetCheckOnePub(unsigned char) {}

KIV_DEFINE_CLASS(KIVPrdCoordSystem, KIVBaseUnknown, KIVImplementation)

KIVPrdCoordSystem::KIVPrdCoordSystem() {}

KIVPrdCoordSystem::KIVPrdCoordSystem(const KIVPrdCoordSystem&) = default;

HRESULT KIVPrdCoordSystem::AddInternalMaster(KIVIPSCoordinateSystem*) { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::SetInternalSlave(KIVIPSCoordinateSystem*) { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::GetInternalSlave(KIVIPSCoordinateSystem*&) { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::ListInternalMasters(KIVListValKIVBaseUnknown_var*&) { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::Update() { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::GetStatus(int&) { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::SetStatus(int) { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::IsCSConnection() { return E_NOTIMPL; }

KIV_DEFINE_CLASS(KIVLightConnector, KIVBaseUnknown, KIVImplementation)
KIV_TIE(KIVIConnector, KIVLightConnector)

KIVLightConnector::KIVLightConnector() {}

KIVLightConnector::KIVLightConnector(const KIVLightConnector&) = default;

KIVIConnectable_var KIVLightConnector::GiveAssociatedConnectable() { return {}; }

void KIVLightConnector::SetConnectorElement(const KIVILinkableObject_var&) {}

KIVUnicodeString KIVLightConnector::GiveConnectorType() { return {}; }

KIVListValKIVBaseUnknown_var* KIVLightConnector::ListConnections() { return nullptr; }

KIVListValKIVUnicodeString* KIVLightConnector::ListFamilies() { return nullptr; }

KIVMathTransformation* KIVLightConnector::GiveContext() { return nullptr; }

KIVListValKIVBaseUnknown_var KIVLightConnector::Evaluate(const char*, KIVMathTransformation*) {
  return {};
}

KIVILinkableObject_var KIVLightConnector::GiveReferenceObject() { return {}; }

int KIVEPrdHandleImpactsOnInstance_Condition(KIVBaseUnknown*) { return 0; }

int KIVEPrdHandlePDMObject_Condition(KIVBaseUnknown*) { return 0; }
