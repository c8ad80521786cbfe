/*
 * Adds connectors to connections and keeps the pointers of connector families on the right
 * connectors. The two upgrade entry points, for a container and for disciplines, gather
 * connections and send each connector of each family through UpgradeConnectionLink, which rewrites
 * a pointer only when another connector is the right one. Two further services work on references
 * and their instances: one makes the connections attribute local in each instance of a discipline,
 * the other synchronizes the instances of the families' references.
 */
#include "product/connectors/KIVPrdConnectionServices.h"

#include "platform/document/KIVIContainer.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVSpecObjServices.h"
#include "platform/feature/KIVSpecSynchronization.h"
#include "product/connectors/PrdConnectorFamily.h"
#include "product/connectors/PrdConnectors.h"
#include "product/interfaces/KIVIPrdConnection.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/interfaces/KIVIPrsConnectionAdv.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/model/PrdWalks.h"

namespace {

void Upgrade(const KIVListValKIVBaseUnknown_var& connections) {
  for (const KIVIConnection_var connection : connections) {
    for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(connection)) {
      // Positions count from 1, so a family of three connectors is visited at 1, 2 and 3. A
      // replacement keeps its position, which leaves the loop valid.
      for (int position = 1; position <= family.ConnectorCount(); ++position) {
        KIVPrdConnectionServices::UpgradeConnectionLink(connection, family.Attributes(),
                                                        family.ConnectorAt(position), position);
      }
    }
  }
}

}  // namespace

// Checks everything before it adds anything. A nonzero flag needs the extended interface and gives
// E_FAIL without it; with flag zero the container is not used. S_OK tells that the connector was
// handed over, as no result is read from the call.
HRESULT KIVPrdConnectionServices::AddConnector(KIVIPrdConnection* connection,
                                               KIVIConnector* connector,
                                               const KIVUnicodeString& family, unsigned char flag,
                                               KIVIContainer* container) {
  if (!connection || !connector || family.IsEmpty()) return E_INVALIDARG;
  const KIVIConnection_var plain(connection);
  const KIVIPrsConnectionAdv_var withProxies(connection);
  if (!plain || (flag && !withProxies)) return E_FAIL;
  flag ? withProxies->AddConnector(connector, family, flag, container)
       : plain->AddConnector(connector, family);
  return S_OK;
}

void KIVPrdConnectionServices::LaunchConnectionUpgrade(KIVIContainer_var container) {
  if (container) Upgrade(container->ListMembersHere("KIVIConnection"));
}

void KIVPrdConnectionServices::DisciplineConnectionUpgrade(
    KIVListValKIVBaseUnknown_var disciplines) {
  Upgrade(PrdConnectionsOf(disciplines));
}

// Returns the connector that belongs at this position, whether or not the pointer had to change,
// and null when an argument is empty or the search fails.
KIVISpecObject_var KIVPrdConnectionServices::UpgradeConnectionLink(KIVIConnection_var connection,
                                                                   KIVISpecAttrAccess_var family,
                                                                   KIVISpecObject_var connector,
                                                                   int position) {
  if (!family || !connector) return nullptr;
  KIVISpecObject_var right;
  const HRESULT result =
      KIVPrdGetRightConnector(connector, PrdGetProductOfConnection(connection), right);
  if (FAILED(result)) return nullptr;
  // S_FALSE is the search's sign for a different connector. With S_OK, or when the same connector
  // comes back, the family is not touched and gets no new time stamp.
  if (result == S_FALSE && right != connector) {
    const KIVISpecObject_var feature(family);
    // The stamp is reset before the write and ChronoTop follows it, both on the family feature and
    // not on the connection.
    KIVSpecSetSyncTimeStamp(feature, 0);
    (void)family->SetSpecObject(kPrdKeys.CONNECTORSFAMILY_ToConnectors, right, position);
    KIVSpecObjServices::ChronoTop(feature);
  }
  return right;
}

void KIVPrdConnectionServices::UpgradeConnectorLink(KIVISpecObject_var, KIVIConnection_var) {}

// Works on a discipline whose father is a product, and only while the connections attribute exists
// there without a value. The attribute is first made local in the instances and then synchronized
// from the discipline.
HRESULT KIVPrdConnectionServices::SetConnectionsPublic(KIVIPrdDiscipline* discipline) {
  if (!discipline) return E_POINTER;
  const KIVISpecObject_var feature(discipline);
  const KIVISpecAttrAccess_var attributes(discipline);
  const KIVIProduct_var product(feature ? feature->GetFather() : nullptr);
  if (!product || FAILED(product->IsReference()) || !attributes) return E_UNEXPECTED;
  KIVISpecAttrKey* const key = kPrdKeys.ASMDISCIPLINE_hasConnections;
  // An existing value gives E_FAIL, so it is not replaced.
  if (!attributes->HasAttribute(key) || attributes->HasValue(key)) return E_FAIL;

  // The walk goes on after a failure and keeps the first one: results of S_OK, E_FAIL and
  // E_UNEXPECTED give E_FAIL.
  HRESULT firstFailure = S_OK;
  PrdForEachInstance(feature, [&](const KIVISpecAttrAccess_var& each) {
    const HRESULT result = each ? each->InstanciateLocally(key) : E_UNEXPECTED;
    if (FAILED(result) && SUCCEEDED(firstFailure)) firstFailure = result;
  });
  // After a failure nothing is synchronized, but the instances that succeeded keep their local
  // attribute.
  if (FAILED(firstFailure)) return firstFailure;
  const KIVListValKIVISpecAttrKey_var changed{key};
  return attributes->SynchronizeKeys(&changed);
}

// Starts from the reference of each family, since the synchronization runs from there to all
// instances. A reference shared by two listed families is therefore synchronized twice.
void KIVPrdConnectionServices::SmartSynchroCtorsFamily(KIVListValKIVBaseUnknown_var disciplines) {
  for (const KIVBaseUnknown_var& connection : PrdConnectionsOf(disciplines)) {
    for (const PrdConnectorFamily& family : PrdConnectorFamily::ListOf(connection)) {
      const KIVISpecObject_var original = PrdReferenceObjectOf(family.Feature());
      // A family without a reference has nothing to be synchronized from.
      if (!original) continue;
      // Names the one attribute concerned, the pointers to the connectors.
      const KIVListValKIVISpecAttribute_var pointers{original->GetAttribute("_ToConnectors")};
      (void)KIVSpecSmartSynchroAllInstances(original, nullptr, 0, &pointers, nullptr, nullptr, 1,
                                            1);
    }
  }
}
