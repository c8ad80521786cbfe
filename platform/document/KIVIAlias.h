#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// The name that the user sees. For a feature whose type has no rule of its own, its display name.
KIV_INTERFACE(KIVIAlias, "")
class KIVIAlias : public virtual KIVBaseUnknown {
 public:
  virtual void SetAlias(const KIVUnicodeString& alias) = 0;
  /// Empty when there is none.
  virtual KIVUnicodeString GetAlias() = 0;
};
