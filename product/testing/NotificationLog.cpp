/*
 * Turns notifications into lines of text. The two constructors subscribe to different dispatchers,
 * but both callbacks pass through Note, which appends to m_lines.
 */
#include "product/testing/NotificationLog.h"

#include "platform/visualization/KIVIModelEvents.h"
#include "product/events/KIVPrdRootEventDispatcher.h"
#include "product/events/PrdNotifications.h"
#include "product/testing/TestAssembly.h"

NotificationLog::NotificationLog() {
  // Must come before AddCallback: what this call delivers finds no listener here yet.
  KIVPrdDispatchCurrentEvent(nullptr, 0, nullptr);
  AddCallback(this, KIVPrdGetRootEventDispatcher(), "KIVPrdGlobalNotification",
              [this](const char*, void*, KIVNotification* notification, void*, int) {
                auto& all = dynamic_cast<KIVPrdGlobalNotification&>(*notification);
                for (KIVNotification* each : *all.GetListOfNotification()) Note(each);
                m_lines.push_back("end");
              });
}

NotificationLog::NotificationLog(const KIVIProduct_var& product) {
  KIVNotificationDispatcher* const events = KIVIModelEvents_var(product)->GetDispatcher();
  AddCallback(this, events, events->GetConnexion(),
              [this](const char*, void*, KIVNotification* notification, void*, int) {
                Note(notification);
              });
}

void NotificationLog::Note(KIVNotification* notification) {
  std::string line = notification->IsA();
  const auto product = KIVIProduct_var::Adopt(GetModifiedProduct(notification));
  // Without a product the line is the class name alone. A product that is already a null object
  // gets a fixed word, so NameOf isn't asked about it.
  if (product) line += " " + (product->IsNull() ? "(removed)" : NameOf(product));
  m_lines.push_back(line);
}
