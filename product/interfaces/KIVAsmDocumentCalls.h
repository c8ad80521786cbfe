#pragma once

#include "platform/system/KIVBaseUnknown.h"
#include "product/interfaces/KIVPrdForward.h"

class KIVPrdModification;

/// What the module's own subsystems ask of a product document.
KIV_INTERFACE(KIVAsmDocumentCalls, "")
class KIVAsmDocumentCalls : public virtual KIVBaseUnknown {
 public:
  /// Keeps a record for replay at the end of the running undo (`listType` 0) or redo (1). Null is
  /// ignored.
  virtual void AddUndoRedoModification(KIVPrdModification* record, int listType) = 0;

  /// Has that replay run even when no record was queued.
  virtual void LockUndoRedo() = 0;

  /// Whether the document's structure is synchronised.
  virtual unsigned char GetStatus() = 0;
  virtual void SetStatus(unsigned char synchronised) = 0;

  /// Replaces the root product that the document remembers.
  virtual void SetRootProduct(const KIVIProduct_var& root) = 0;
};
