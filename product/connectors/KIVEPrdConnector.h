#pragma once

#include "platform/document/KIVILinkableObject.h"
#include "platform/feature/KIVIBuild.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/LifeCycleObject.h"
#include "product/connectors/PrdLoggedFeature.h"
#include "product/interfaces/KIVEPrdConnectorCalls.h"
#include "product/interfaces/KIVIPrsConnectorAdv.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/pointing/PrdConnectionRelay.h"

KIV_DECLARE(KIVEPrdConnector)

/// A connector feature: names one object of its product, watches it, and tells its users
/// (connections and contextual inputs) what happens to it.
///
/// The connector that was made from the start-up is the *reference connector*. The instances of its
/// product show copies of it. A copy has no target, watch or dispatch flag of its own, but uses
/// those of the reference connector: a component costs one subscription for each connector, however
/// often it is used.
///
/// KIVEPrdConnector.cpp: target, evaluation, update. KIVEPrdConnectorWatch.cpp: watching the
/// target, and telling the users. KIVEPrdConnectorRemoval.cpp: removal.
class KIVEPrdConnector : public PrdLoggedFeature,
                         public KIVIConnector,
                         public KIVIBuild,
                         public PrdConnectorListener,
                         public KIVIPrsConnectorAdv,
                         public KIVEPrdConnectorCalls,
                         public LifeCycleObject {
  KIV_CLASS(KIVEPrdConnector)

 public:
  // KIVISpecObject, KIVIBuild, LifeCycleObject
  int Update(const KIVBaseUnknown_var& domain = nullptr) override;
  int Build() override;
  unsigned char IsUpToDate(const KIVBaseUnknown_var& domain = nullptr) override;
  void remove(int forCloseContext) override;

  // KIVIConnector
  KIVIConnectable_var GiveAssociatedConnectable() override;
  void SetConnectorElement(const KIVILinkableObject_var& target) override;
  KIVUnicodeString GiveConnectorType() override;
  KIVListValKIVBaseUnknown_var* ListConnections() override;
  KIVListValKIVUnicodeString* ListFamilies() override;
  KIVMathTransformation* GiveContext() override;
  KIVListValKIVBaseUnknown_var Evaluate(const char* interfaceName,
                                        KIVMathTransformation* context) override;
  KIVILinkableObject_var GiveReferenceObject() override;

  // KIVICstChanged: passed on to the users
  void OnGeometryChanged(KIVIConnector* connector, KIVNotification* notification) override;
  void OnConnectorRemoved(KIVIConnector* connector) override;
  void OnInit(KIVIConnector* connector) override { OnConnectorWarning(PrdWarnInit, connector); }

  // KIVIPrsConnectorAdv
  void SetFrozen(unsigned char frozen) override { m_isFrozen = frozen; }
  unsigned char IsFrozen() override { return m_isFrozen; }
  unsigned char IsWatchful() override;
  HRESULT WatchGeometry(KIVILinkableObject* pointed, unsigned char watch) override;
  void SendCBWarning() override;

  // KIVEPrdConnectorCalls
  unsigned char IsDispatchEvent() override;
  HRESULT SwitchDispatchEvent(unsigned char on) override;
  unsigned char SetNoRestrictionFlag(unsigned char value) override;
  KIVILinkableObject_var GiveTarget() override;
  bool HasLostTarget() override;
  void OnMOdifiedGeo() override { ++m_resets; }

  /// How often this connector or one of its copies had to look up its target again.
  unsigned GetResets() const { return m_resets; }

  /// Makes this connector stop watching its target, also when the target is not loaded. E_FAIL
  /// while frozen.
  HRESULT CloseYourEyes();

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

 protected:
  /// Tells the users of the connector of the event. When geometry has changed or a connector is
  /// removed, also tells the copies of this connector.
  void PassOn(const PrdConnectorEvent& event) override;

  /// The reference connector. Answers this connector when it is the reference connector, and when
  /// its reference is not loaded.
  KIVEPrdConnector_var _GetReferenceCtor();

  /// Whether the user has switched off the product or one of its fathers.
  bool IsDeactivated();

  /// The component of this connector, or the one below it, whose part has the target. Empty for a
  /// face that only other parts have. What is no face, or shown by no part, counts as the
  /// component's own.
  KIVIProduct_var FindPartWith(const KIVILinkableObject_var& target);

 private:
  friend class KIVPrdWatchModification;

  /// The subscriptions to events of the target, with the objects that send the events. These
  /// objects may no longer be loaded when the connector unsubscribes.
  struct Watch {
    KIVILinkableObject_var target;
    KIVNotificationDispatcher_var modelEvents;
    int modelCallback = 0;
    int featureCallback = 0;
  };

  KIVILinkableObject_var _GetPointed();
  KIVILinkableObject_var FollowLink();
  KIVILinkableObject_var ResolvePath();
  bool HasPath();
  bool IsOwnGeometry(const KIVILinkableObject_var& pointed);
  bool IsLeftBehind(const KIVILinkableObject_var& named);
  void StoreTarget(const KIVILinkableObject_var& target);
  bool StorePath(const KIVILinkableObject_var& target);
  void CheckGeometry();
  bool IsBroken();

  void KeepWatching(const KIVILinkableObject_var& pointed);
  void _SetCallBack(const KIVILinkableObject_var& pointed);
  void RemoveCallBacks();
  void RecordWatchChange(const KIVILinkableObject_var& before);
  void WhenGeometryChanged(const char*, void*, KIVNotification* notification, void*, int);

  void WarnOfRemoval();
  void ReleaseProxyOnPub(const KIVListValKIVBaseUnknown_var& publications);
  void ResetPointerPubCtor(const KIVListValKIVBaseUnknown_var& publications);

  Watch m_watch;
  KIVBaseUnknown_var m_cachedCell;  ///< Stands in for a target that cannot be evaluated.
  unsigned m_resets = 0;
  bool m_isDispatching = false;
  bool m_isFrozen = false;
  bool m_isRestricted = false;    ///< Geometry from outside the own product is not handed out.
  bool m_isUpdatePaused = false;  ///< The update was switched off because the product is.
  bool m_isBeingRemoved = false;
};
