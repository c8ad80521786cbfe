#pragma once

#include "platform/command/KIVCommand.h"
#include "product/interfaces/KIVPrdTypes.h"

class KIVNotification;
KIV_DECLARE(KIVPrdListCxManager)

KIV_DECLARE(KIVConnectorEventDispatcher)

/// Collects the events of connectors and delivers them together, at the latest at the end of the
/// transaction.
class KIVConnectorEventDispatcher : public KIVCommand {
  KIV_CLASS(KIVConnectorEventDispatcher)

 public:
  /// Queues an object; null is ignored. The notification may be null.
  void AddConnection(KIVBaseUnknown* object, DispatchType type, KIVNotification* notification);

  /// Holds back the events of a type until the matching DispatchEvent.
  void AddRef(DispatchType type);
  using KIVBaseUnknown::AddRef;

  /// Delivers the events of a type, unless an outer caller still holds them back.
  void DispatchEvent(DispatchType type);

  /// The queues (borrowed); null before the first event.
  KIVListPtrKIVPrdListCxManager* GetListOfManager();

  /// Takes the pending warning out; 0 when there is none.
  int GetWarningMessageNumber();

  /// Ignored while another one is pending.
  void SetWarningMessageNumber(int number);

  /// Drops everything queued.
  void RemoveCBOnEndTransaction();
};

/// The session's dispatcher (borrowed).
KIVConnectorEventDispatcher* KIVGetConnectorEventDispatcher();

/// The callback at the end of a transaction: delivers what is queued.
void KIVConnectorDispatchEvent(KIVCommand*, int, void*);
