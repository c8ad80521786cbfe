#pragma once

#include "platform/feature/KIVISpecAttrKey.h"

/// Answered by every feature: keeps the document that one of its pointers leads to from being
/// unloaded. For the session; what is still counted ends with the feature.
KIV_INTERFACE(KIVISpecAttrCountExternal, "")
class KIVISpecAttrCountExternal : public virtual KIVBaseUnknown {
 public:
  /// Locks the document, when it is another one and in session. E_FAIL without such a pointer.
  virtual HRESULT AddExternalCount(KIVISpecAttrKey* key, int position) = 0;
  /// Takes one AddExternalCount back; nothing happens when there was none for this entry.
  virtual HRESULT RemoveExternalCount(KIVISpecAttrKey* key, int position, int = 0) = 0;
};
