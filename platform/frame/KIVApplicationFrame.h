#pragma once

#include "platform/frame/KIVDialog.h"

KIV_DECLARE(KIVApplicationFrame)
KIV_DECLARE(KIVFrmLayout)

/// The frame of the user interface, as a model in memory. There is none until a program or a test
/// makes one.
class KIVApplicationFrame : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVApplicationFrame)

 public:
  /// Makes the session's frame, with a main window, a document window and an empty layout. There
  /// can be only one at a time. When it is destroyed, all windows are closed.
  explicit KIVApplicationFrame(const KIVUnicodeString& workshop = "");
  ~KIVApplicationFrame() override;

  /// The session's frame; null in batch, when nobody has made one.
  static KIVApplicationFrame* GetFrame();
  /// The parent for dialogs; null in batch. A dialog may have no parent.
  static KIVDialog* GetMainWindow();
  KIVDialog* GetDocumentWindow() { return m_documentWindow; }
  KIVUnicodeString GetCurrentWorkshop() const { return m_workshop; }

 private:
  KIVUnicodeString m_workshop;
  KIVDialog_var m_mainWindow, m_documentWindow;
  KIVFrmLayout_var m_layout;
};
