#pragma once

// How connectors and connections pass an event on.

#include "product/interfaces/KIVICstChanged.h"
#include "product/interfaces/KIVPrdTypes.h"

struct PrdConnectorEvent {
  /// Does nothing for an empty handle, nor for a user that has been removed meanwhile.
  void SendTo(const KIVICstChanged_var& user) const;

  PrdConnectorWarning kind;
  KIVIConnector* connector = nullptr;
  KIVIProduct* product = nullptr;
  KIVNotification* notification = nullptr;
};

/// The active extension features that answer the interface, oldest first.
KIVListValKIVBaseUnknown_var PrdListExtensions(const KIVBaseUnknown* feature, const IID& iid);

/// Whether a model event can mean that geometry has changed. True for a null notification.
bool PrdConcernsGeometry(const KIVNotification* notification);

/// False while the geometry only waits for its own update.
bool PrdHasNewResult(const KIVNotification* notification);
