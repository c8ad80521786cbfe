#pragma once

#include "platform/feature/KIVSpecModification.h"
#include "product/interfaces/KIVPrdForward.h"

KIV_DECLARE(KIVNotification)

/// Undo record of one product notification: undo shows its opposite in the views, redo the
/// notification again. The data comes back by itself.
class KIVPrdModification : public KIVSpecModification {
  KIV_CLASS(KIVPrdModification)

 public:
  KIVPrdModification();

  /// `mode` is that of SetCurrentNotification; `count` tells how often the record stands in the
  /// transaction of the product's document.
  KIVPrdModification(KIVIProduct* product, KIVNotification* notification, int mode, int count);

  /// Run at once, or by the document after all data is back: see PrdDispatchMode.
  virtual void ReplayUndo();
  virtual void ReplayRedo();

  void IncrementCount();

  /// Replays on the reference of this instance instead, which lies in the document being edited.
  void RetargetTo(KIVIProduct* instance);

 protected:
  /// That of the product.
  KIVAsmDocumentCalls* ExtractDocument();

  /// Defers the replay: 0 to the document's undo list, 1 to its redo list.
  void AddModificationToDocument(int listType);
  void LockDocumentUndoRedo();
};
