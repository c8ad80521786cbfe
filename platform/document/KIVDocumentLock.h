#pragma once

#include "platform/system/KIVBaseUnknown.h"

KIV_DECLARE(KIVDocument)

/// A locked document is neither unloaded nor closed. Locks are counted. E_FAIL for null and for a
/// document that has left the session: there is nothing to unlock then.
HRESULT KIVLockDocument(KIVDocument* document);
void KIVUnLockDocument(KIVDocument* document);

/// A lock for the length of a scope. Takes null and unloaded documents too.
class KIVDocumentLock {
 public:
  /// `holder` is null, or the document whose undo history needs `document`. It gives up the lock
  /// when it closes, so the lock does not keep the two from being closed together.
  explicit KIVDocumentLock(KIVDocument* document, KIVDocument* holder = nullptr);
  ~KIVDocumentLock();
  KIVDocumentLock(const KIVDocumentLock&) = delete;
  KIVDocumentLock& operator=(const KIVDocumentLock&) = delete;

 private:
  const KIVDocument_var m_holder;
  KIVDocument_var m_locked;
};

/// While such an object lives, its document stays in session when the last document that points at
/// it closes, even if a link has loaded it. Unlike a lock, it hinders neither Remove nor Unload. An
/// editor holds one.
class KIVDocumentInUse {
 public:
  explicit KIVDocumentInUse(KIVDocument* document);
  ~KIVDocumentInUse();
  KIVDocumentInUse(const KIVDocumentInUse&) = delete;
  KIVDocumentInUse& operator=(const KIVDocumentInUse&) = delete;

 private:
  KIVDocument_var m_document;
};
