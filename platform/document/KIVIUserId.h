#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

/// The identifier under which a document finds one of its containers.
KIV_INTERFACE(KIVIUserId, "")
class KIVIUserId : public virtual KIVBaseUnknown {
 public:
  virtual KIVUnicodeString GetUserId() = 0;
  /// Changes the identifier. Saved, not undoable. Nothing happens when another container of the
  /// document has that one.
  virtual void SetUserId(const KIVUnicodeString& identifier) = 0;
};
