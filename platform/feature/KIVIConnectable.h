#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)

/// An object that holds connectors: a product.
KIV_INTERFACE(KIVIConnectable, "")
class KIVIConnectable : public virtual KIVBaseUnknown {
 public:
  /// The connectors of these names; all connectors for null. The list is new, and may be null.
  virtual KIVListValKIVBaseUnknown_var* ListConnectors(KIVListValKIVUnicodeString* names) = 0;
  virtual int Reserved() = 0;
  /// Borrowed; null outside documents.
  virtual KIVDocument* GetDocument() = 0;
};
