#pragma once

#include "product/events/KIVPrdRelayUserUpdate.h"
#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVIPrdContextInput.h"
#include "product/interfaces/KIVIPublicationImpacts.h"

class KIVIConnectable;
class KIVIConnector;
class KIVILinkableObject;
class KIVISpecObject;
class KIVNotification;

KIV_DECLARE(KIVPrdInputAdapter)

/// Base of both kinds of input. It registers with the target and reacts to its changes; the derived
/// class stores the context and the target.
class KIVPrdInputAdapter : public KIVPrdRelayUserUpdate,
                           public KIVIPrdContextInput,
                           public KIVICstChanged,
                           public KIVIPublicationImpacts {
  KIV_CLASS(KIVPrdInputAdapter)

 public:
  int Update(const KIVBaseUnknown_var& domain) override;

  /// Points at `object` as it is seen through a product; E_FAIL unless that product and the context
  /// have a common ancestor.
  virtual HRESULT SetObject(KIVILinkableObject* object, KIVIConnectable* connectable);

  /// Prepares the update again and treats the target as changed.
  virtual void RestoreUpdate();

  /// Store the target, one form for each kind.
  virtual HRESULT Valuate(KIVIProduct* context, KIVILinkableObject* object,
                          KIVIConnectable* connectable) = 0;
  virtual HRESULT Valuate(KIVIProduct* context, KIVIConnector* connector) = 0;
  virtual HRESULT Valuate(KIVIProduct* context, KIVISpecObject* feature) = 0;
  virtual HRESULT Valuate(KIVIProduct* context, KIVIPrdObjectPublisher* publisher,
                          KIVUnicodeString& publicName) = 0;

  /// Resolves the stored target. With `strict`, a missing context is a failure.
  virtual HRESULT Init(KIVBaseUnknown** object, int strict) = 0;

  virtual HRESULT SetContext(KIVIProduct* context) = 0;

  /// Succeeds when the input can follow to another context.
  virtual HRESULT InputCanSwap(KIVIProduct* context) = 0;

  virtual HRESULT SwapContext(KIVIProduct* context) = 0;

  /// For a target that is a publication. `publisher` gets a reference, and is not written when
  /// there is none; `depth` may be null.
  HRESULT GetPublisher(KIVIPrdObjectPublisher** publisher, KIVUnicodeString& publicName,
                       int* depth);

  // KIVICstChanged
  void OnGeometryChanged(KIVIConnector* connector, KIVNotification* notification) override;
  void OnConnectorRemoved(KIVIConnector* connector) override;
  void OnSoftState(KIVIConnector* connector, KIVIProduct* product) override;
  void OnRigidState(KIVIConnector* connector, KIVIProduct* product) override;
  void OnInit(KIVIConnector* connector) override;

  // KIVIPrdContextInput
  HRESULT GetObject(KIVBaseUnknown*& object) override;
  HRESULT SetObject(KIVBaseUnknown* object) override;
  HRESULT SetObject(KIVIPrdObjectPublisher* publisher, KIVUnicodeString& publicName) override;

  // KIVIPublicationImpacts
  void WarnOrDelete(KIVBaseUnknown* target) override;
  void Reconnect() override;
  void GetInformation(KIVUnicodeString& type, KIVUnicodeString& name,
                      KIVUnicodeString& path) override;
};
