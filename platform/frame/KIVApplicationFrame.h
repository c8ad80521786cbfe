#pragma once

#include "platform/frame/KIVDialog.h"

KIV_DECLARE(KIVApplicationFrame)
KIV_DECLARE(KIVFrmLayout)

/// The user interface as a model in memory. There is none until a program or a test makes a frame.
class KIVApplicationFrame : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVApplicationFrame)

 public:
  /// Becomes the session's frame, with a main window, a document window and an empty layout. Its
  /// end closes all windows. One frame at a time.
  explicit KIVApplicationFrame(const KIVUnicodeString& workshop = "");
  ~KIVApplicationFrame() override;

  /// Null in batch.
  static KIVApplicationFrame* GetFrame();
  /// The parent for dialogs; null in batch, which is a legal parent.
  static KIVDialog* GetMainWindow();
  KIVDialog* GetDocumentWindow() { return documentWindow_; }
  KIVUnicodeString GetCurrentWorkshop() const { return workshop_; }

 private:
  KIVUnicodeString workshop_;
  KIVDialog_var mainWindow_, documentWindow_;
  KIVFrmLayout_var layout_;
};
