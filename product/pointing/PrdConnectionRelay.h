#pragma once

// How connectors and connections pass an event on.

#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVPrdTypes.h"

KIV_DECLARE(KIVISpecObject)

struct PrdConnectorEvent {
  /// Calls the function of `user` for this kind of event. Does nothing for an empty handle, nor for
  /// a user that has been removed meanwhile.
  void SendTo(const KIVICstChanged_var& user) const;

  PrdConnectorWarning kind;
  KIVIConnector* connector = nullptr;
  KIVIProduct* product = nullptr;
  KIVNotification* notification = nullptr;
};

/// Base of the classes that treat most events of a connector alike. For the other events they
/// override its functions.
class PrdConnectorListener : public KIVICstChanged {
 public:
  void OnGeometryChanged(KIVIConnector* connector, KIVNotification* notification) override {
    OnConnectorWarning(PrdWarnGeometryChanged, connector, nullptr, notification);
  }
  void OnConnectorRemoved(KIVIConnector* connector) override {
    OnConnectorWarning(PrdWarnConnectorRemoved, connector);
  }
  void OnSoftState(KIVIConnector* connector, KIVIProduct* product) override {
    OnConnectorWarning(PrdWarnSoft, connector, product);
  }
  void OnRigidState(KIVIConnector* connector, KIVIProduct* product) override {
    OnConnectorWarning(PrdWarnRigid, connector, product);
  }
  /// Passes the event on without the connector. An object that is told of it then reads all its
  /// connectors again, and not only this one.
  void OnInit(KIVIConnector*) override { OnConnectorWarning(PrdWarnInit); }

  void OnConnectorWarning(PrdConnectorWarning kind, KIVIConnector* connector = nullptr,
                          KIVIProduct* product = nullptr, KIVNotification* notification = nullptr) {
    PassOn({kind, connector, product, notification});
  }

 protected:
  virtual void PassOn(const PrdConnectorEvent& event) = 0;
};

/// Puts the connection and its copies out of date, also copies that were updated by themselves.
/// Call it when an end was added, removed or replaced, or leads to another face. The connection
/// would not find that out: it knows a face by its stamp, and all that is computed in one second
/// has the same.
void PrdPutOutOfDate(const KIVISpecObject_var& connection);

/// The active extensions of the feature that answer the interface, oldest first.
KIVListValKIVBaseUnknown_var PrdListExtensions(const KIVBaseUnknown* feature, const IID& iid);

/// Whether a model event can mean that geometry has changed. True for a null notification.
bool PrdConcernsGeometry(const KIVNotification* notification);

/// Whether a model event can mean that geometry was computed anew. False while the geometry only
/// waits for its update.
bool PrdHasNewResult(const KIVNotification* notification);
