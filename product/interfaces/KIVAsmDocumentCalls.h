#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

/// What the module's own subsystems ask of a product document.
KIV_INTERFACE(KIVAsmDocumentCalls, "")
class KIVAsmDocumentCalls : public virtual KIVBaseUnknown {
 public:
  /// Whether the instances in the document have been synchronized with their references
  /// (KIVSpecSynchronization.h).
  virtual unsigned char GetStatus() = 0;
  virtual void SetStatus(unsigned char synchronised) = 0;

  /// Replaces the root product that the document remembers.
  virtual void SetRootProduct(const KIVIProduct_var& root) = 0;
};
