#pragma once

#include <vector>

#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVUnicodeString.h"

/// A message about a value, kept until a program shows it.
struct KIVCkeDelayedMessage {
  KIVUnicodeString object, text, title;
  KIVString kind;  ///< "E" for an error
};

class KIVCkeValueServices {
 public:
  /// Removes every back quote.
  static void SuppressBackQuote(KIVUnicodeString& text);
  /// Keeps a message about the object of that name for `TakeDelayedMessages`. The container and the
  /// last four arguments have no effect.
  static void AddDelayedMessage(KIVBaseUnknown* container, const KIVUnicodeString& object,
                                const KIVUnicodeString& text, const KIVUnicodeString& title,
                                const char* kind, int = 0, const KIVUnicodeString& = "", int = 0,
                                int = 0);
  /// Returns the messages that AddDelayedMessage has kept, oldest first, and forgets them.
  static std::vector<KIVCkeDelayedMessage> TakeDelayedMessages();
};

class KIVCkeParmServices {
 public:
  /// Makes a notification of the class "KIVCkePartNumberModifNotification", which the caller
  /// releases.
  static KIVNotification* GetPartNumberModifNotification();
};
