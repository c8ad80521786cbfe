#pragma once

#include "platform/frame/KIVDialog.h"

KIV_DECLARE(KIVFrmEditor)
KIV_DECLARE(KIVFrmWindow)
class KIVNavigBox;

/// A window on the document of an editor. Its maker releases it; the layout, when there is one,
/// holds a reference of its own until DeleteWindow.
class KIVFrmWindow : public KIVDialog {
  KIV_CLASS(KIVFrmWindow)

 public:
  ~KIVFrmWindow() override;

  /// Alive as long as the window object, also after DeleteWindow.
  KIVFrmEditor* GetEditor() const { return editor_; }
  /// The title; at first the name under which the editor's document is displayed.
  KIVUnicodeString GetBaseName() { return GetTitle(); }
  void SetBaseName(const KIVUnicodeString& name) { SetTitle(name); }

  /// The tree, borrowed; null when the window has none.
  virtual KIVNavigBox* GetGraphViewer() = 0;
  /// A KIV3DViewer, borrowed; null when the window has none.
  virtual KIVBaseUnknown* GetGraphicViewer() = 0;
  /// A new window on the same model.
  virtual KIVFrmWindow* DuplicateWindow() = 0;
  /// Closes the window, and the editor with its last one. The layout's reference is given up when
  /// the transaction ends, so an override can go on after calling this.
  virtual void DeleteWindow();

 protected:
  /// `editor` may be null.
  KIVFrmWindow(const KIVString& name, KIVFrmEditor* editor);
  /// Joins the editor and the layout; the last step of making a window.
  void Open(KIVBaseUnknown* model);
  void OnShow() override {}

 private:
  KIVFrmEditor_var editor_;
};
