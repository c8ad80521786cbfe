#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// A feature that stands, in the pointing document, for an object of another document. It stores
/// the link to its target, the stamp that the target had at the last synchronization, and how often
/// each user holds the proxy. A user is a name that a program chooses. A container has at most one
/// usable proxy for each target.
KIV_INTERFACE(KIVIProxyObject, "")
class KIVIProxyObject : public virtual KIVBaseUnknown {
 public:
  /// The target's interface, with a reference. Fails while its document is not in session.
  virtual HRESULT GetTarget(const IID& iid, void** out) = 0;
  /// S_OK when the target is in session, else E_FAIL. Loads nothing.
  virtual HRESULT IsTargetLoaded() = 0;
  /// Compares the stored stamp with that of the target. S_OK: they are equal. S_FALSE: the target
  /// has changed since the last Synchronize. E_FAIL: the target is out of reach, or the proxy is
  /// deactivated.
  virtual HRESULT IsSynchronized() = 0;
  /// Stores the stamp that the target has now. Undoable.
  virtual HRESULT Synchronize() = 0;
  /// Counts one more hold of this user and answers the holds of all users. Undoable.
  virtual int AddRefProxy(const KIVUnicodeString& user) = 0;
  /// Takes one hold of this user back and answers the holds left, or -1 when the last one of all
  /// users went: the proxy has then removed itself, and removing it again does nothing. Undoable.
  virtual int ReleaseProxy(const KIVUnicodeString& user) = 0;
  /// Makes the proxy unusable; only undo takes that back.
  virtual void Deactivate() = 0;
  virtual unsigned char IsDeactivated() = 0;
};
