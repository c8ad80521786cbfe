#pragma once

#include <functional>

#include "platform/techno/KIVTechnoRootExt.h"
#include "product/interfaces/KIVIPrdLink.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPathKeeperCalls.h"
#include "product/pointing/KIVPrdRelayUserUpdate.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/pointing/PrdMissingNames.h"
#include "product/publications/PrdPathPlaces.h"

KIV_DECLARE(KIVEPrdLink)
KIV_DECLARE(KIVILinkableObject)
KIV_DECLARE(KIVISpecAttrKey)

/// The attribute that stores the path of a product link.
inline const KIVUnicodeString kPrdLinkPath = "_TechnoPath";

/// A product link. Its path and the stamps of its last update are stored. The target is remembered
/// for the session. During that time the link is registered with the target, and is told when the
/// target is renamed, replaced or removed.
///
/// KIVEPrdLink.cpp sets and resolves; KIVEPrdLinkImpacts.cpp has update, events and undo.
class KIVEPrdLink : public KIVPrdRelayUserUpdate,
                    public KIVIPrdLink,
                    public PrdConnectorListener,
                    public KIVIPublicationImpacts,
                    public KIVPathKeeperCalls {
  KIV_CLASS(KIVEPrdLink)

 public:
  /// Clears the stamps of a target that was removed. A target that is only switched off or not
  /// loaded keeps them, and is compared when it is back.
  void ForgetStampsOfLostTarget();

  /// Runs `write`, which stores a path to a virtual connector, as an undoable change of target.
  HRESULT StoreVirtualPath(const std::function<HRESULT()>& write);

  /// Call it when the path of a virtual link was resolved. When the path does not reach its
  /// connector, the link is registered where the path ends, like a plain link.
  void OnVirtualPathResolved(bool reached);

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

  // KIVIPrdLink
  KIVIProduct* GetRelay() override;
  KIVIPrdConnection* GetConnection() override;
  void UnsetValue() override;
  PRDLinkType GetLinkType() override;
  HRESULT SetGeometryValue(KIVIProduct* product, KIVUnicodeString& repName,
                           KIVILinkableObject* object) override;
  HRESULT SetProductValue(KIVIProduct* product) override;
  HRESULT SetValue(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName) override;
  HRESULT GetPointedObject(KIVILinkableObject*& object, KIVIProduct*& product) override;
  HRESULT GetPublisher(KIVIPrdObjectPublisher*& publisher, KIVUnicodeString& publicName) override;
  HRESULT Resolve(KIVILinkableObject*& object, KIVIProduct*& product, int) override;
  HRESULT ResolveProduct(KIVIProduct*& product) override;

  // KIVPrdRelayUserUpdate: the modifiers are the instances on the path.
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain = nullptr) override;
  int Update(const KIVBaseUnknown_var& domain = nullptr) override;
  void GetModifiers(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& target,
                    int& index) override;
  HRESULT GetModifiersHR(KIVListValKIVBaseUnknown_var*& modifiers, KIVBaseUnknown_var& target,
                         int& index) override;

  // KIVICstChanged: a connector at which the link points has changed or was removed. The link looks
  // for its target again, and tells the connection that holds the link.
  void PassOn(const PrdConnectorEvent& event) override { ForwardConnectorEvent(event); }
  void OnConnectorRemoved(KIVIConnector* connector) override;

  // KIVPathKeeperCalls
  void FollowPath() override;
  void LeavePlaces() override { Forget(); }

  // KIVIPublicationImpacts
  void WarnOrDelete(KIVBaseUnknown* target) override;
  void ChangePath(const KIVBaseUnknown_var& product, int level) override;
  void Reconnect() override;
  void GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                      KIVUnicodeString& path) override;
  void ChangePubName(const KIVUnicodeString& newName, const KIVBaseUnknown_var& product,
                     const KIVUnicodeString& oldName) override;
  KIVBaseUnknown* GetPublication() override { return nullptr; }

 protected:
  /// How far the path leads.
  struct Walk {
    explicit Walk(KIVEPrdLink& link);

    /// Appends the instances passed; makes the list when it is null.
    void ListInstances(KIVListValKIVBaseUnknown_var*& instances) const;
    int CountOtherSteps() const { return steps.Size() - products; }

    const PrdPathWalk walker;  ///< Notes the missing names on the path for this link.
    KIVTechnoSteps steps;
    HRESULT result = E_FAIL;
    KIVBaseUnknown_var pointed;  ///< Empty when the target is missing.
    KIVIProduct_var deepest;     ///< The last product passed.
    int products = 0;
  };

  /// The key of the attribute that stores the path; null when the feature lacks it.
  KIVISpecAttrKey* PathKey();

  /// The path of the link; empty when none is stored.
  KIVUnicodeString StoredPath();

 private:
  using PathWriter = std::function<HRESULT(KIVIProduct* relay, KIVWChar** path, int& depth)>;

  HRESULT StorePath(const PathWriter& write, PRDLinkType type, const KIVISpecObject_var& product,
                    const std::function<void(int depth)>& pointAt);
  void RewritePath(const KIVUnicodeString& path);

  void PointAtProduct(const KIVIProduct_var& product, int depth);
  void PointAtGeometry(const KIVIProduct_var& product, const KIVILinkableObject_var& object,
                       int depth);
  void PointAtPublication(const KIVIPrdObjectPublisher_var& publisher, const KIVUnicodeString& name,
                          int depth);
  void WaitWhereItEnds(const Walk& walk);
  void RemoveInverseLinks();
  void FlushCache();

  void Forget();
  void LeaveVirtualConnector();
  void ForEachInstance(void (KIVEPrdLink::*action)());
  void ResolveByType();
  void RecordLinkChange();
  bool HasLostTarget() override;
  bool IsTargetAway();
  void ForwardConnectorEvent(const PrdConnectorEvent& event);

  PRDLinkType m_type = PRDLinkNone;  // PRDLinkNone also while the path was not read yet.

  KIVIProduct_var m_product;  // The target, or the product through which m_object is seen.
  KIVILinkableObject_var m_object;
  KIVIPrdPublication_var m_publication;

  PrdPathPlaces m_places;  // Where the link is registered, except at m_publication.
};
