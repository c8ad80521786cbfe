#pragma once

#include "product/interfaces/KIVPrdTypes.h"

class KIVNotification;

/// The queue of one type of connector event.
class KIVPrdListCxManager {
 public:
  explicit KIVPrdListCxManager(DispatchType type);
  virtual ~KIVPrdListCxManager();

  /// Keeps a reference on both; the notification may be null.
  void Append(KIVBaseUnknown* object, KIVNotification* notification);

  /// Delivers the events; the queue stays until Clear.
  void Dispatch();

  void Clear();
  DispatchType GetDispatchType();
};
