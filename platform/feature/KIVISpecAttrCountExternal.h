#pragma once

#include "platform/feature/KIVISpecAttrKey.h"

/// Answered by every feature. Lets a program lock the document to which one of its pointers leads,
/// so that it is not unloaded. For the session; the end of the feature takes its locks away.
KIV_INTERFACE(KIVISpecAttrCountExternal, "")
class KIVISpecAttrCountExternal : public virtual KIVBaseUnknown {
 public:
  /// Locks a document against unloading: the one to which the pointer at this position leads, if
  /// that is another document and in session. E_FAIL when there is no pointer there, or when it
  /// leads to nothing.
  virtual HRESULT AddExternalCount(KIVISpecAttrKey* key, int position) = 0;
  /// Takes back one call of AddExternalCount for this position; does nothing when there was none.
  virtual HRESULT RemoveExternalCount(KIVISpecAttrKey* key, int position, int = 0) = 0;
};
