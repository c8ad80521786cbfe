#pragma once

#include <functional>
#include <unordered_map>
#include <vector>

#include "platform/feature/KIVIConnection.h"
#include "product/connectors/PrdConnectorFamily.h"
#include "product/interfaces/KIVConnectionExtCalls.h"
#include "product/interfaces/KIVIPrsConnectionAdv.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPathKeeperCalls.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/pointing/PrdSeenStamps.h"
#include "product/publications/PrdPathPlaces.h"

KIV_DECLARE(KIVConnectionExt)

/// A connection feature: joins connectors, which it keeps in named families (PrdConnectorFamily).
/// Each connector that it joins is an *end* of the connection, also while it is missing.
///
/// A connector that is published at or below the connection's product is kept as the path of its
/// uppermost publication, so the connection survives a replacement of the component. Resolving the
/// path adds the connection to the inverse links of the publication, the list of the objects that
/// point at it. So the connection is told when something on the path is renamed, and what happens
/// to the connector.
///
/// KIVConnectionExt.cpp: adding, removing, listing. KIVConnectionExtPaths.cpp: resolved paths,
/// renames, reconnection. KIVConnectionExtEvents.cpp: events of connectors.
class KIVConnectionExt final : public KIVIConnection,
                               public KIVIPrsConnectionAdv,
                               public KIVConnectionExtCalls,
                               public PrdConnectorListener,
                               public KIVIPublicationImpacts,
                               public KIVPathKeeperCalls {
  KIV_CLASS(KIVConnectionExt)

 public:
  // KIVIConnection, KIVIPrsConnectionAdv, KIVConnectionExtCalls
  KIVListValKIVUnicodeString* ListFamilies() override;
  KIVListValKIVBaseUnknown_var* ListConnectors(KIVListValKIVUnicodeString* names) override;
  KIVListValKIVUnicodeString* GiveMatchingConnectorsType() override;
  KIVUnicodeString GiveConnectionType() override;
  void AddConnector(const KIVIConnector_var& connector, const KIVUnicodeString& family) override;
  void AddConnector(const KIVIConnector_var& connector, const KIVUnicodeString& family,
                    unsigned char withProxy, const KIVIContainer_var& container) override;
  void RemoveConnector(const KIVIConnector_var& connector, const KIVUnicodeString& family) override;
  void RemoveAllPublishers() override;
  void AddPublicPath(const KIVUnicodeString& family, const KIVIPrdObjectPublisher_var& publisher,
                     const KIVUnicodeString& publicName) override;
  void FillGap(const KIVISpecObject_var& family, int position, const KIVIConnector_var& connector,
               bool withProxy) override;
  void FollowPath() override;
  void LeavePlaces() override;

  // KIVICstChanged: passed on to the feature that the connection serves, such as a constraint
  void OnConnectorRemoved(KIVIConnector* connector) override;

  // KIVIPublicationImpacts
  void WarnOrDelete(KIVBaseUnknown* target) override;
  void ChangePath(const KIVBaseUnknown_var& product, int level) override;
  void Reconnect() override;
  void GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                      KIVUnicodeString& path) override;
  void ChangePubName(const KIVUnicodeString& newName, const KIVBaseUnknown_var& product,
                     const KIVUnicodeString& oldName = {}) override;
  KIVBaseUnknown* GetPublication() override { return nullptr; }

  /// Appends the connectors of one family to the list, which is made when it is null. A connector
  /// with a proxy is answered as a KIVPrdProxyConnector.
  void ExtractConnectors(KIVISpecObject* family, KIVListValKIVBaseUnknown_var*& connectors);

  /// Appends the objects on which the connection depends to three parallel lists: the product, its
  /// connector or publication, and the name of the family. `missing` receives a KIVIPDMMissingPub
  /// for each name that is no longer published. Null lists are made; the caller deletes them.
  void GetObjectsForPDM(KIVListValKIVBaseUnknown_var*& objects,
                        KIVListValKIVBaseUnknown_var*& connectors,
                        KIVListValKIVUnicodeString*& names,
                        KIVListValKIVBaseUnknown_var** missing = nullptr);

  /// Tells the shape feature that the connection serves or, when there is none, the extensions of
  /// the connection. Then tells the product connections that point at this one.
  void OnConnectionWarning(PrdConnectorWarning kind, KIVIConnector* connector, KIVIProduct* product,
                           KIVNotification* notification) {
    PassOn({kind, connector, product, notification});
  }

  /// Call it before the connection is removed. The connectors and publications that it joins forget
  /// it. Undoable.
  void LeaveTargets();

  /// Whether ListConnectors last answered more or fewer connectors than there are families.
  bool GetIsBroken() const { return m_isBroken; }

  /// Whether any connectors were missing when ListConnectors last listed those of all families.
  bool HasLostEnds() const { return m_lostEnds > 0; }

  /// Whether an end has lost its target because that was removed: in this family, or in any. An
  /// update does not bring the target back.
  bool LeadsNowhere(const PrdConnectorFamily& family) { return FindLostEnd(family) != nullptr; }
  bool LeadsNowhere();

  /// Whether the faces at the ends are those of the last update of the connection, and unchanged
  /// since. A face that is not loaded counts as unchanged.
  bool HasSeenItsFaces();
  /// Call it after an update, and at no other time.
  void NoteFaces();

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 private:
  void PassOn(const PrdConnectorEvent& event) override;

  /// A path that has been resolved. The entry counts only while the family still has this text at
  /// this position, since an undo or a change of the connection's reference can replace it.
  struct CacheEntry {
    KIVUnicodeString path;
    PrdPublicPath target;
  };

  KIVIProduct_var GetProduct();
  PrdConnectorFamily FindFamily(const KIVUnicodeString& name);
  PrdConnectorFamily FindOrAddFamily(const KIVUnicodeString& name);
  PrdConnectorFamily CreateConnectorsFamily(const KIVUnicodeString& name);
  void RemoveFamily(const PrdConnectorFamily& family);
  void TakeOut(const PrdConnectorFamily& family, const KIVIConnector_var& connector);
  void JoinConnector(const KIVIConnector_var& connector);
  void LeaveConnector(const KIVIConnector_var& connector);
  void Extract(const PrdConnectorFamily& family, KIVListValKIVBaseUnknown_var*& connectors);
  void NoteEnds(const std::vector<PrdConnectorFamily>& families, int found);
  void CheckConsistencyOfProxiesAndConnectors(const std::vector<PrdConnectorFamily>& families);
  PrdSeenStamps StampsOfFaces();
  void FinishEdit();

  bool AddAPublishedConnectorOntoConnection(const PrdConnectorFamily& family,
                                            KIVIConnector* connector, bool withProxy);
  void AppendPath(const PrdConnectorFamily& family, KIVListValKIVBaseUnknown_var way,
                  const PrdPublicPath& target);
  void RemovePath(const PrdConnectorFamily& family, int position);
  std::function<void()> FindLostEnd(const PrdConnectorFamily& family);
  KIVIConnector_var FollowPath(const PrdConnectorFamily& family, int position);
  PrdPublicPath FindTarget(const PrdConnectorFamily& family, int position);
  bool NamesPublication(const PrdPublicPath& target);
  void Register(const PrdPublicPath& target);
  void Unregister(const PrdPublicPath& target);
  int GetPublicationDepth(KIVIProduct_var publisher);

  void AddEntryInCnctorFamilyPathToPubCache(const PrdConnectorFamily& family, int position,
                                            const PrdPublicPath& target);
  PrdPublicPath GetPublisherAndPublicationEntryInCache(const PrdConnectorFamily& family,
                                                       int position) const;
  /// Removes the cache entry at this position. The entries behind it move up.
  void RemoveEntryInCnctorFamilyPathToPubCache(const PrdConnectorFamily& family, int position);

  /// The resolved paths: for each family, one entry for each position. An entry without a publisher
  /// was never filled.
  std::unordered_map<KIVISpecObject_var, std::vector<CacheEntry>> m_cache;
  PrdPathPlaces m_places;
  /// The parts that have given up a public name, or their place, since the last Reconnect.
  KIVListValKIVBaseUnknown_var m_formerParts;
  int m_foundEnds = 0;  ///< When ListConnectors last listed all families.
  int m_lostEnds = 0;
  bool m_isBroken = false;
  bool m_checkProxiesDone = false;
};
