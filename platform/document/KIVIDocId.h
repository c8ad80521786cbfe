#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVIDocEnvironment)

/// Names a document, loaded or not. None of these functions loads anything.
KIV_INTERFACE(KIVIDocId, "")
class KIVIDocId : public virtual KIVBaseUnknown {
 public:
  /// Borrowed.
  virtual KIVIDocEnvironment* GetDocEnvironment() const = 0;
  /// The storage name; "#" and a number for a document that has none.
  virtual KIVUnicodeString GetIdentifier() const = 0;
  /// The document type: "KIVProduct".
  virtual KIVUnicodeString GetType() const = 0;
  virtual KIVUnicodeString GetDisplayName() const = 0;
};
