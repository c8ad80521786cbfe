#pragma once

// Notifications about publications. They are sent on the default callback manager of the
// publication's document.

#include "platform/system/KIVCallbacks.h"

inline constexpr const char* KIVPrdNewPubCBEvent = "KIVPrdNewPubCBEvent";
inline constexpr const char* KIVPrdRenamePubCBEvent = "KIVPrdRenamePubCBEvent";

KIV_DECLARE(KIVPrdNewPubNotification)

/// Event "KIVPrdNewPubCBEvent": a name was published. A new publication sends it twice.
class KIVPrdNewPubNotification : public KIVNotification {
  KIV_CLASS(KIVPrdNewPubNotification)

 public:
  explicit KIVPrdNewPubNotification(const KIVUnicodeString& publicName)
      : m_publicName(publicName) {}
  KIVUnicodeString GetPublicName() { return m_publicName; }

 private:
  KIVUnicodeString m_publicName;
};

KIV_DECLARE(KIVPrdRenamePubNotification)

/// Event "KIVPrdRenamePubCBEvent": a publication has a new name. Sent for the publication and for
/// each of its instances.
class KIVPrdRenamePubNotification : public KIVNotification {
  KIV_CLASS(KIVPrdRenamePubNotification)

 public:
  explicit KIVPrdRenamePubNotification(const KIVUnicodeString& publicName)
      : m_publicName(publicName) {}
  KIVUnicodeString GetPublicName() { return m_publicName; }

 private:
  KIVUnicodeString m_publicName;
};
