#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;

/// Leads from a product to the document in which it is designed.
KIV_INTERFACE(KIVIReferenceDocument, "")
class KIVIReferenceDocument : public virtual KIVBaseUnknown {
 public:
  /// The document of the product's reference (borrowed), or null.
  virtual KIVDocument* GetDocument() = 0;
};
