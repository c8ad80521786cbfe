#pragma once

#include <deque>
#include <unordered_set>

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVCallbacks.h"
#include "product/interfaces/KIVPrdTypes.h"

/// The queue of one type of connector event.
class KIVPrdListCxManager {
 public:
  using Objects = std::unordered_set<KIVBaseUnknown_var>;

  explicit KIVPrdListCxManager(DispatchType type) : m_type(type) {}
  virtual ~KIVPrdListCxManager() = default;

  /// Queues an object with its notification, which may be null. Keeps both alive until the object
  /// is told.
  void Append(KIVBaseUnknown* object, KIVNotification* notification);

  /// Tells each queued object once, with the notification of its first entry. Objects that are
  /// queued meanwhile are told too. When an exception is thrown, the remaining entries stay queued.
  /// A call from inside a delivery does nothing: the delivery goes on with all entries.
  void Dispatch();

  /// Dispatch as one part of a longer delivery: leaves out the objects in `told`, and adds to
  /// `told` those that it tells.
  void Dispatch(Objects& told);

  void Clear();

  /// Drops what the transaction under way has queued.
  void TakeBack();

  DispatchType GetDispatchType() { return m_type; }

  bool IsEmpty() const { return m_pending.empty(); }
  bool IsDelivering() const { return m_isDelivering; }

 private:
  struct Entry {
    KIVBaseUnknown_var object;
    KIVNotification_var notification;
    bool isOfTransaction;
  };

  void Deliver(const Entry& entry) const;

  const DispatchType m_type;
  std::deque<Entry> m_pending;
  bool m_isDelivering = false;
};
