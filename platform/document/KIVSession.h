#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVHashTable.h"
#include "platform/system/KIVList.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVSession)

/// Holds the open documents and publishes their arrival and departure. Answers KIVIReporter and
/// KIVISaveLoadError.
class KIVSession : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVSession)

 public:
  /// The one session, made at first use. Borrowed.
  static KIVSession* GetPtrSession();

  /// The open documents in the order of their arrival, without the clipboard.
  KIVListPtrKIVDocument GetDocuments() const;

  /// Sent when an outermost open begins, before anything is read. Has no notification.
  static const char* const START_OPEN;
  /// Sent when the outermost open has ended and all its documents are started up, with a
  /// KIVEndOpenNotification.
  static const char* const END_OPEN;
  /// Sent for an unload, and for a forced close of a document at which others still point: with a
  /// KIVBeginDocUnloadNotif before the documents are closed, and a KIVEndDocUnloadNotif afterwards.
  static const char* const UNLOAD;
  /// Sent when a document is changed for the first time since its work mode was set, in the midst
  /// of that change. The document is the object sent.
  static const char* const FIRST_EDIT;
};

KIV_DECLARE(KIVEndOpenNotification)
class KIVEndOpenNotification : public KIVNotification {
  KIV_CLASS(KIVEndOpenNotification)

 public:
  explicit KIVEndOpenNotification(const KIVListPtrKIVDocument& opened = {}) : m_opened(opened) {}

  /// The documents that arrived since START_OPEN, in that order.
  KIVListPtrKIVDocument GetOpenedDocList() const { return m_opened; }

 private:
  KIVListPtrKIVDocument m_opened;
};

KIV_DECLARE(KIVBeginDocUnloadNotif)
class KIVBeginDocUnloadNotif : public KIVNotification {
  KIV_CLASS(KIVBeginDocUnloadNotif)

 public:
  explicit KIVBeginDocUnloadNotif(const KIVListPtrKIVDocument& documents = {});

  /// The documents that are about to be unloaded, hashed by address. Borrowed.
  KIVHashTabKIVDocument* GetDocToUnloadHTabOnAddr() { return &m_documents; }

 private:
  KIVHashTabKIVDocument m_documents;
};

KIV_DECLARE(KIVEndDocUnloadNotif)
class KIVEndDocUnloadNotif : public KIVNotification {
  KIV_CLASS(KIVEndDocUnloadNotif)

 public:
  explicit KIVEndDocUnloadNotif(int failed = 0) : m_failed(failed) {}

  /// 1 when at least one of the documents could not be unloaded.
  int UnloadFailed() const { return m_failed; }

 private:
  int m_failed;
};
