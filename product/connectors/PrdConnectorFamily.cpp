/*
 * Resolves the stored paths of publications, and reads and edits the connectors, proxies and paths
 * in the families of a connection. A resolved path keeps a publisher and a name, and looks up the
 * publication or its target anew at each call. A family object is only a handle: its values stay
 * in the attributes of the feature, so two handles on one feature see the same state. Connectors
 * and proxies are separate lists, which a removal has to keep in step. Edits of the connector list
 * end by synchronizing the changed attribute.
 */
#include "product/connectors/PrdConnectorFamily.h"

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIProxyObject.h"
#include "platform/feature/KIVSpecProxyManager.h"
#include "platform/feature/KIVSpecServices.h"
#include "product/interfaces/KIVIPrdInverseLink.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIProduct.h"
#include "product/model/KIVPrdModelAccess.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdQueries.h"
#include "product/pointing/KIVPrdProxyServices.h"
#include "product/publications/PrdPublicationPaths.h"

PrdPublicPath PrdPublicPath::Resolve(KIVIProduct_var from, KIVUnicodeString path) {
  PrdPublicPath resolved;
  KIVListValKIVBaseUnknown_var* walked = nullptr;
  int depth = 0;
  const bool isFound = FromNameToPath(from, path, walked, resolved.name, depth);
  // Takes over the list before the result is tested, so that it is released after a failure too.
  const KIVListValKIVBaseUnknown_var products = TakeList(walked);
  // Lists count from 1, so the element at Size() is the last product of the walk, which is the
  // publisher. The name may be filled even when the publisher stays empty; callers should test the
  // publisher.
  if (isFound && !products.IsEmpty()) resolved.publisher = products[products.Size()];
  return resolved;
}

KIVUnicodeString PrdPublicPath::NameIn(const KIVUnicodeString& path) {
  // In "Pump.1!Flange" the last "!" is at index 6, so the name starts at 7: "Flange". Without a
  // "!", rfind gives npos, adding 1 wraps to 0, and the whole path is the name.
  return KIVUnicodeString(path.View().substr(path.View().rfind(u'!') + 1));
}

KIVISpecObject_var PrdPublicPath::GetPublication() const {
  return PrdFindPublication(publisher, name);
}

KIVIConnector_var PrdPublicPath::GetConnector() const {
  return PrdPublishedObject(publisher, name);
}

bool PrdPublicPath::IsPointedAtBy(KIVBaseUnknown* object) const {
  const KIVIPrdInverseLink_var links(GetPublication());
  // Positions start at 1, and 0 means that the object is not among the links. A path without a
  // publication gives false.
  return links && links->FindInverseLink(object) != 0;
}

std::vector<PrdConnectorFamily> PrdConnectorFamily::ListOf(const KIVBaseUnknown* connection) {
  std::vector<PrdConnectorFamily> families;
  const KIVISpecAttrAccess_var attributes(connection);
  const int count =
      attributes ? attributes->GetListSize(kPrdKeys.CONNECTION_ToConnectorsFamily) : 0;
  families.reserve(count);
  for (int position = 1; position <= count; ++position) {
    PrdConnectorFamily family(
        attributes->GetSpecObject(kPrdKeys.CONNECTION_ToConnectorsFamily, position));
    // Empty positions are left out, so an index in the result need not match a position in the
    // attribute. If position 2 of 3 is empty, the family at position 3 has index 1.
    if (family) families.push_back(std::move(family));
  }
  return families;
}

KIVUnicodeString PrdConnectorFamily::ShortName() const {
  const KIVUnicodeString name = Name();
  // "Bolt.2.1" gives "Bolt". A name without a "." is returned whole, because substr accepts npos
  // as the length.
  return KIVUnicodeString(name.View().substr(0, name.View().find(u'.')));
}

int PrdConnectorFamily::Size() const {
  // The virtual link adds one at most: two connectors, one path and a link make 4.
  return ConnectorCount() + PathCount() +
         m_attributes->HasValue(kPrdKeys.CONNECTORSFAMILY_TechnoPath);
}

bool PrdConnectorFamily::IsEmpty() const {
  // Not the same as Size() == 0. After its only connector is removed, a family still has size 1
  // because of the gap, but it is empty here.
  return HoldsExactly(0) && PathCount() == 0 &&
         !m_attributes->HasValue(kPrdKeys.CONNECTORSFAMILY_TechnoPath);
}

int PrdConnectorFamily::ConnectorCount() const {
  return m_attributes->GetListSize(kPrdKeys.CONNECTORSFAMILY_ToConnectors);
}

bool PrdConnectorFamily::HoldsExactly(int count) const {
  return PrdHoldsExactly(count, m_attributes, kPrdKeys.CONNECTORSFAMILY_ToConnectors);
}

KIVISpecObject_var PrdConnectorFamily::ConnectorAt(int position) const {
  return m_attributes->GetSpecObject(kPrdKeys.CONNECTORSFAMILY_ToConnectors, position);
}

bool PrdConnectorFamily::IsGap(int position) const {
  // Reads the link and not the connector: ConnectorAt is empty for a connector that is not loaded
  // as well, while its link still has content. The range is checked first, so a position outside
  // the list is no gap.
  return position >= 1 && position <= ConnectorCount() &&
         m_attributes->GetLink(kPrdKeys.CONNECTORSFAMILY_ToConnectors, position).empty();
}

int PrdConnectorFamily::PositionOf(KIVBaseUnknown* connector) const {
  return m_attributes->GetPosition(kPrdKeys.CONNECTORSFAMILY_ToConnectors, connector);
}

void PrdConnectorFamily::AppendConnector(KIVBaseUnknown* connector) const {
  (void)m_attributes->AppendSpecObject(kPrdKeys.CONNECTORSFAMILY_ToConnectors, connector);
  Synchronize(kPrdKeys.CONNECTORSFAMILY_ToConnectors);
}

void PrdConnectorFamily::ReplaceConnectorAt(int position, KIVBaseUnknown* connector) const {
  (void)m_attributes->SetSpecObject(kPrdKeys.CONNECTORSFAMILY_ToConnectors, connector, position);
  Synchronize(kPrdKeys.CONNECTORSFAMILY_ToConnectors);
}

void PrdConnectorFamily::RemoveConnectorAt(int position) const {
  // Must be found before the connector is removed, because the search needs the connector itself.
  // With parallel lists the position is the same in both; otherwise the target decides.
  const int proxy = HasParallelProxies() ? position : FindProxyOf(ConnectorAt(position));
  (void)m_attributes->RemoveElement(kPrdKeys.CONNECTORSFAMILY_ToConnectors, position);
  if (proxy != 0) (void)KIVPrdProxyServices::RemoveAProxyInList(m_attributes, proxy);
  Synchronize(kPrdKeys.CONNECTORSFAMILY_ToConnectors);
}

bool PrdConnectorFamily::HasParallelProxies() const {
  // Compares only the lengths, gaps included. Two empty lists are parallel as well.
  return m_attributes->GetListSize(kPrdKeys.CONNECTORSFAMILY_ToProxies) == ConnectorCount();
}

/// The position of the proxy that has the same target as the connector; 0 when there is none.
int PrdConnectorFamily::FindProxyOf(const KIVIConnector_var& connector) const {
  const int count = m_attributes->GetListSize(kPrdKeys.CONNECTORSFAMILY_ToProxies);
  // A gap or a connector that is not loaded arrives here as empty, and gives 0.
  if (!connector || count == 0) return 0;
  const KIVILinkableObject_var target = connector->GiveReferenceObject();
  // The link names the target also when the target is not loaded, or its part was replaced.
  const _SEQUENCE_octet link =
      KIVISpecAttrAccess_var(connector)->GetLink(kPrdKeys.CONNECTOR_ShapeConnector);
  for (int position = 1; position <= count; ++position) {
    const KIVIProxyObject_var proxy(
        m_attributes->GetObject(kPrdKeys.CONNECTORSFAMILY_ToProxies, position));
    KIVBaseUnknown_var proxied;
    if (proxy) (void)proxy->GetTarget(IID_KIVBaseUnknown, proxied.OutVoid());
    // The test of `target` matters: without it, a proxy that cannot be resolved would equal an
    // empty target and match any such connector. The link is the second way to match. The first
    // proxy that fits wins.
    if ((target && proxied == target) || IsPointingAt(proxy, link) == S_OK) return position;
  }
  return 0;
}

int PrdConnectorFamily::PathCount() const {
  return m_attributes->GetListSize(kPrdKeys.CONNECTORSFAMILY_ToPublicNames);
}

KIVUnicodeString PrdConnectorFamily::PathAt(int position) const {
  return m_attributes->GetString(kPrdKeys.CONNECTORSFAMILY_ToPublicNames, position);
}

bool PrdConnectorFamily::OwnsPaths() const {
  return KIVSpecIsLocalValue(m_feature, kPrdKeys.CONNECTORSFAMILY_ToPublicNames) == S_OK;
}

void PrdConnectorFamily::AppendPath(const KIVUnicodeString& path) const {
  (void)m_attributes->AppendString(kPrdKeys.CONNECTORSFAMILY_ToPublicNames, path);
}

void PrdConnectorFamily::ReplacePath(int position, const KIVUnicodeString& path) const {
  if (OwnsPaths()) {
    (void)m_attributes->SetString(kPrdKeys.CONNECTORSFAMILY_ToPublicNames, path, position);
  } else if (const PrdConnectorFamily reference{m_feature->GetReference()}) {
    // Climbs one reference per call until a family stores the paths itself. When there is no
    // further reference, nothing is written.
    reference.ReplacePath(position, path);
  }
}

void PrdConnectorFamily::RemovePathAt(int position) const {
  (void)m_attributes->RemoveElement(kPrdKeys.CONNECTORSFAMILY_ToPublicNames, position);
  Synchronize(kPrdKeys.CONNECTORSFAMILY_ToPublicNames);
}

void PrdConnectorFamily::Synchronize(KIVISpecAttrKey* key) const {
  const KIVListValKIVISpecAttrKey_var changed{key};
  (void)m_attributes->SynchronizeKeys(&changed);
}
