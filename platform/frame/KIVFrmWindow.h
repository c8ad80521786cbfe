#pragma once

#include "platform/frame/KIVDialog.h"

KIV_DECLARE(KIVFrmEditor)
KIV_DECLARE(KIVFrmWindow)
class KIVNavigBox;

/// A window on the document of an editor. Whoever makes it releases it. If there is a layout, that
/// holds a reference of its own until DeleteWindow.
class KIVFrmWindow : public KIVDialog {
  KIV_CLASS(KIVFrmWindow)

 public:
  ~KIVFrmWindow() override;

  /// The editor; valid as long as the window object exists, also after DeleteWindow.
  KIVFrmEditor* GetEditor() const { return m_editor; }
  /// The title; at first the name under which the editor's document is displayed.
  KIVUnicodeString GetBaseName() { return GetTitle(); }
  void SetBaseName(const KIVUnicodeString& name) { SetTitle(name); }

  /// The tree, borrowed; null when the window has none.
  virtual KIVNavigBox* GetGraphViewer() = 0;
  /// A KIV3DViewer, borrowed; null when the window has none.
  virtual KIVBaseUnknown* GetGraphicViewer() = 0;
  /// Makes another window on the same model.
  virtual KIVFrmWindow* DuplicateWindow() = 0;
  /// Closes the window and, if it is the last one of its editor, the editor. The layout releases
  /// the window only when the transaction ends, so an override can still use it after this call.
  virtual void DeleteWindow();

 protected:
  /// `editor` may be null.
  KIVFrmWindow(const KIVString& name, KIVFrmEditor* editor);
  /// Adds the window to the editor and to the layout. Call this as the last step of making a
  /// window.
  void Open(KIVBaseUnknown* model);
  void OnShow() override {}

 private:
  KIVFrmEditor_var m_editor;
};
