// What this folder declares and does not do yet. Delete a body here when you write the real one.

#include "product/connectors/KIVPrdConnectionServices.h"
#include "product/connectors/KIVPrdCoordSystem.h"
#include "product/connectors/KIVPrdCtorAndPubCheckServices.h"

// Gives back a failure code and touches none of its arguments, so a caller learns from the result
// alone that the connector was not added.
HRESULT KIVPrdConnectionServices::AddConnector(KIVIPrdConnection*, KIVIConnector*,
                                               const KIVUnicodeString&, unsigned char,
                                               KIVIContainer*) {
  return E_NOTIMPL;
}

// There is no result to test here: the container is left as it was and the caller gets no sign of
// that.
void KIVPrdConnectionServices::LaunchConnectionUpgrade(KIVIContainer_var) {}

void KIVPrdConnectionServices::DisciplineConnectionUpgrade(KIVListValKIVBaseUnknown_var) {}

KIVISpecObject_var KIVPrdConnectionServices::UpgradeConnectionLink(KIVIConnection_var,
                                                                   KIVISpecAttrAccess_var,
                                                                   KIVISpecObject_var, int) {
  // An empty handle, which the caller has to test before going through it.
  return {};
}

void KIVPrdConnectionServices::UpgradeConnectorLink(KIVISpecObject_var, KIVIConnection_var) {}

HRESULT KIVPrdConnectionServices::SetConnectionsPublic(KIVIPrdDiscipline*) { return E_NOTIMPL; }

void KIVPrdConnectionServices::SmartSynchroCtorsFamily(KIVListValKIVBaseUnknown_var) {}

// Gives 0 whatever was set before, because SetCheckOnePub keeps nothing.
unsigned char KIVPrdCtorAndPubCheckServices::GetCheckOnePub() { return 0; }

void KIVPrdCtorAndPubCheckServices::SetCheckOnePub(unsigned char) {}

KIV_DEFINE_CLASS(KIVPrdCoordSystem, KIVBaseUnknown, KIVImplementation)

KIVPrdCoordSystem::KIVPrdCoordSystem() {}

KIVPrdCoordSystem::KIVPrdCoordSystem(const KIVPrdCoordSystem&) = default;

HRESULT KIVPrdCoordSystem::AddInternalMaster(KIVIPSCoordinateSystem*) { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::SetInternalSlave(KIVIPSCoordinateSystem*) { return E_NOTIMPL; }

// Leaves the reference as the caller passed it, so it may be read only after a success code.
HRESULT KIVPrdCoordSystem::GetInternalSlave(KIVIPSCoordinateSystem*&) { return E_NOTIMPL; }

// No list is allocated, so a caller that started with a null pointer has nothing to free.
HRESULT KIVPrdCoordSystem::ListInternalMasters(KIVListValKIVBaseUnknown_var*&) { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::Update() { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::GetStatus(int&) { return E_NOTIMPL; }

HRESULT KIVPrdCoordSystem::SetStatus(int) { return E_NOTIMPL; }

// E_NOTIMPL is a failure code and so neither yes nor no; FAILED() is true for it.
HRESULT KIVPrdCoordSystem::IsCSConnection() { return E_NOTIMPL; }
