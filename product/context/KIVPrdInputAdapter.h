#pragma once

#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPublicationImpacts.h"
#include "product/interfaces/KIVPathKeeperCalls.h"
#include "product/interfaces/KIVPrdTypes.h"
#include "product/pointing/KIVPrdRelayUserUpdate.h"
#include "product/pointing/PrdConnectionRelay.h"
#include "product/publications/PrdPathPlaces.h"

class KIVIConnectable;
class KIVILinkableObject;
class KIVNotification;
KIV_DECLARE(KIVIConnector)

KIV_DECLARE(KIVPrdInputAdapter)

/// Base of both kinds of input. It registers with the target and reacts to its changes; the derived
/// class stores the context and the target.
///
/// Nothing in this class is stored. An input registers when it is resolved, and leaves when it gets
/// another target, is removed or unloaded. Undo and redo register it on what they restore.
class KIVPrdInputAdapter : public KIVPrdRelayUserUpdate,
                           public KIVIPrdContextInput,
                           public PrdConnectorListener,
                           public KIVIPublicationImpacts,
                           public KIVPathKeeperCalls {
  KIV_CLASS(KIVPrdInputAdapter)

 public:
  int Update(const KIVBaseUnknown_var& domain) override;

  /// Makes `object` the target of the input. `connectable` is the product through which the user
  /// sees it. E_FAIL unless that product and the context of the input have a common ancestor.
  virtual HRESULT SetObject(KIVILinkableObject* object, KIVIConnectable* connectable);

  /// Makes the input watch its target, unless it does so already. When the target is a connector,
  /// also acts as if its geometry had changed.
  virtual void RestoreUpdate();

  /// These functions make the input store its target, one function for each kind of target.
  virtual HRESULT Valuate(KIVIProduct* context, KIVILinkableObject* object,
                          KIVIConnectable* connectable) = 0;
  virtual HRESULT Valuate(KIVIProduct* context, KIVIConnector* connector) = 0;
  virtual HRESULT Valuate(KIVIProduct* context, KIVISpecObject* feature) = 0;
  virtual HRESULT Valuate(KIVIProduct* context, KIVIPrdObjectPublisher* publisher,
                          KIVUnicodeString& publicName) = 0;

  /// Resolves the stored target. With `strict`, a missing context is a failure.
  virtual HRESULT Init(KIVBaseUnknown** object, int strict) = 0;

  virtual HRESULT SetContext(KIVIProduct* context) = 0;

  /// Succeeds when the input can use the same target from another context.
  virtual HRESULT InputCanSwap(KIVIProduct* context) = 0;

  /// Gives the input another context. After a failure it has its former context and target.
  virtual HRESULT SwapContext(KIVIProduct* context) = 0;

  /// Unregisters from the target, and registers with the one that the stored path names now.
  HRESULT ResolveAgain();

  HRESULT ChangeComponentState(int from, int to, const void* context) override;

  /// Gives the publisher and the public name of a target that is a publication. The caller releases
  /// `publisher`, which is not written when there is none; `depth` may be null.
  HRESULT GetPublisher(KIVIPrdObjectPublisher** publisher, KIVUnicodeString& publicName,
                       int* depth);

  // KIVICstChanged
  void OnGeometryChanged(KIVIConnector* connector, KIVNotification* notification) override;
  void OnConnectorRemoved(KIVIConnector* connector) override;
  void PassOn(const PrdConnectorEvent& event) override { OnInputWarning(event); }

  // KIVIPrdContextInput
  HRESULT GetObject(KIVBaseUnknown*& object) override;
  HRESULT SetObject(KIVBaseUnknown* object) override;
  HRESULT SetObject(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName) override;

  // KIVPathKeeperCalls
  void FollowPath() override { (void)ResolveAgain(); }  // it may lead nowhere yet
  void LeavePlaces() override;

  // KIVIPublicationImpacts
  void WarnOrDelete(KIVBaseUnknown* target) override;
  void Reconnect() override;
  void GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                      KIVUnicodeString& path) override;

 protected:
  /// How the target was last reached.
  enum class Mode : short { Unresolved = -1, Direct = 0, Published = 1 };

  /// Tells LogModif that the context was unset, which it logs as a removal. PdmPosition also stands
  /// for a move.
  static constexpr KIVPDMModType kPdmContextUnset = PdmPosition;

  /// Gives the target. Asks the publisher when the input is registered with one; otherwise resolves
  /// the stored target.
  virtual HRESULT GetObject(KIVBaseUnknown*& object, int strict);

  /// The context of the input; empty when there is none, or when it is not loaded.
  KIVIProduct_var Context();
  /// Whether this is a plain input in a context of the type KIVPrdReferenceContext.
  bool IsReferenceLink();
  /// Registers the input with its target.
  HRESULT Resolve();
  /// Comes before each change of context or target: stops watching, leaves the target and records
  /// the change for undo.
  void BeginChange();
  /// The present target; empty when the input has none, or when it is not loaded. Call it before
  /// BeginChange, and pass the answer to FinishValuation.
  KIVBaseUnknown_var PresentTarget();
  /// Call it after each change of target. The first target counts as up to date; any other one puts
  /// the input out of date. Returns `resolved`, which tells whether the target can be reached.
  HRESULT FinishValuation(const KIVBaseUnknown_var& former, HRESULT resolved);
  /// Unregisters from the target, or from the publisher at which the input waits for a public name.
  HRESULT SoftReset();

  /// Registers with a publication (`initMode` 1) or leaves it. Registering or leaving twice is an
  /// error of the caller.
  HRESULT ManageInverseLink(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName,
                            int depth, unsigned char initMode);
  /// Waits at `_Publisher`, which publishes no object under `_PublicName`. A publication that
  /// exists but has no object still tells the input when it is renamed. Always E_FAIL.
  HRESULT AwaitObject();
  void AppendNewPublisher(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName);
  void RemoveOldPublisher();
  /// What `_Publisher` publishes under `_PublicName`, or empty.
  KIVBaseUnknown_var PublishedObject() const;

  /// The products between the context and the connector's product. Their common ancestor is left
  /// out, since a move of it changes nothing here; `index` receives the position that it had.
  HRESULT GetModifiersOf(KIVIConnector* connector, KIVListValKIVBaseUnknown_var*& modifiers,
                         int& index);

  /// Passes a connector's event on to the features that use the input.
  void OnInputWarning(const PrdConnectorEvent& event);
  /// Writes to the document's data-management log; E_FAIL when it keeps none.
  HRESULT LogModif(KIVPDMModType kind);

  bool _InverseAdded = false;  ///< Registered with the target.
  Mode _Mode = Mode::Unresolved;
  KIVIPrdObjectPublisher_var _Publisher;
  KIVUnicodeString _PublicName;
  int _Depth = 0;  ///< The number of instance names in the path to the publisher.
  /// Where the input is registered, except at the publication of `_Publisher`.
  PrdPathPlaces m_places;

 private:
  HRESULT SetConnector(const KIVIProduct_var& context, const KIVIConnector_var& connector);
  /// The features that point at the input and answer the interface.
  KIVListValKIVBaseUnknown_var ListUsers(const char* interfaceName);
};
