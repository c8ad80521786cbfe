/*
 * Holds messages about values in the session state until a program collects them, strips back
 * quotes from texts and makes a notification object. AddDelayedMessage appends to the list that
 * TakeDelayedMessages hands out and empties, so the two meet only in the session's
 * DelayedMessages.
 */
#include "platform/knowledge/KIVCkeValueServices.h"

#include "platform/system/KIVSessionState.h"

namespace {

struct DelayedMessages {
  std::vector<KIVCkeDelayedMessage> waiting;
};

}  // namespace

class KIVCkePartNumberModifNotification final : public KIVNotification {
  KIV_CLASS(KIVCkePartNumberModifNotification)
};

KIV_DEFINE_CLASS(KIVCkePartNumberModifNotification, KIVNotification, KIVImplementation)

void KIVCkeValueServices::SuppressBackQuote(KIVUnicodeString& text) {
  if (text.View().find(u'`') != std::u16string_view::npos) text.ReplaceAll("`", "");
}

void KIVCkeValueServices::AddDelayedMessage(KIVBaseUnknown*, const KIVUnicodeString& object,
                                            const KIVUnicodeString& text,
                                            const KIVUnicodeString& title, const char* kind, int,
                                            const KIVUnicodeString&, int, int) {
  KIVSessionState<DelayedMessages>().waiting.push_back({object, text, title, kind ? kind : ""});
}

std::vector<KIVCkeDelayedMessage> KIVCkeValueServices::TakeDelayedMessages() {
  // The exchange leaves an empty list behind, so each message is handed out once.
  return std::exchange(KIVSessionState<DelayedMessages>().waiting, {});
}

KIVNotification* KIVCkeParmServices::GetPartNumberModifNotification() {
  return new KIVCkePartNumberModifNotification;
}
