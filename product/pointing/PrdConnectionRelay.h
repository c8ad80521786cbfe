#pragma once

// How connectors and connections pass an event on.

#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVPrdTypes.h"

struct PrdConnectorEvent {
  /// Calls the function of `user` for this kind of event. Does nothing for an empty handle, nor for
  /// a user that has been removed meanwhile.
  void SendTo(const KIVICstChanged_var& user) const;

  PrdConnectorWarning kind;
  KIVIConnector* connector = nullptr;
  KIVIProduct* product = nullptr;
  KIVNotification* notification = nullptr;
};

/// The active extensions of the feature that answer the interface, oldest first.
KIVListValKIVBaseUnknown_var PrdListExtensions(const KIVBaseUnknown* feature, const IID& iid);

/// Whether a model event can mean that geometry has changed. True for a null notification.
bool PrdConcernsGeometry(const KIVNotification* notification);

/// Whether a model event can mean that geometry was computed anew. False while it only waits for
/// its update.
bool PrdHasNewResult(const KIVNotification* notification);
