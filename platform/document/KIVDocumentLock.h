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
  explicit KIVDocumentLock(KIVDocument* document);
  ~KIVDocumentLock();
  KIVDocumentLock(const KIVDocumentLock&) = delete;
  KIVDocumentLock& operator=(const KIVDocumentLock&) = delete;

 private:
  KIVDocument* m_locked;
};
