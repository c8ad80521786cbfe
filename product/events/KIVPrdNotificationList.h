#pragma once

#include "platform/system/KIVCallbacks.h"

/// A list of notifications that holds a reference on each, and shows itself as a plain list.
class KIVPrdNotificationList {
 public:
  KIVPrdNotificationList() = default;
  KIVPrdNotificationList(const KIVPrdNotificationList&) = delete;
  KIVPrdNotificationList& operator=(const KIVPrdNotificationList&) = delete;
  ~KIVPrdNotificationList() { Clear(); }

  /// Appends the notification, unless it is null.
  void Append(KIVNotification* notification) {
    if (!notification) return;
    m_items.Append(notification);
    notification->AddRef();
  }

  void Clear() {
    for (KIVNotification* notification : std::exchange(m_items, {})) notification->Release();
  }

  /// Removes all notifications after the first `size`.
  void Truncate(int size) {
    for (int last = m_items.Size(); last > size; --last) {
      KIVNotification* const notification = m_items[last];
      m_items.RemovePosition(last);
      notification->Release();
    }
  }

  void Swap(KIVPrdNotificationList& other) { std::swap(m_items, other.m_items); }

  /// The notifications as a plain list, to be read only.
  KIVListPtrKIVNotification& Items() { return m_items; }

 private:
  KIVListPtrKIVNotification m_items;
};
