#pragma once

#include <string>
#include <vector>

#include "platform/system/KIVCallbacks.h"
#include "product/interfaces/KIVPrdForward.h"

/// Listens for as long as it lives. Each notification is a line with its class and the name of the
/// product that it is about: "KIVPrdProductAddedNotification Pump.1".
class NotificationLog : public KIVEventSubscriber {
 public:
  /// Hears what KIVPrdRootEventDispatcher delivers; the line "end" closes each delivery. First has
  /// the notifications delivered that are queued already, and doesn't list them.
  NotificationLog();

  /// Hears the model events of one product, by which its views are told.
  explicit NotificationLog(const KIVIProduct_var& product);

  const std::vector<std::string>& Lines() const { return m_lines; }

 private:
  void Note(KIVNotification* notification);

  std::vector<std::string> m_lines;
};
