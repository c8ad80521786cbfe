#pragma once

#include "platform/frame/KIVFrmWindow.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/visualization/KIV3DViewer.h"

KIV_DECLARE(KIVFrmGraphAnd3DWindow)

/// A window with a tree and a 3D viewer; a kind of "KIVFrmNavigGraphicWindow".
class KIVFrmNavigGraphicWindow : public KIVFrmWindow {
  KIV_CLASS(KIVFrmNavigGraphicWindow)

 public:
  KIVNavigBox* GetGraphViewer() override { return &box_; }
  KIVBaseUnknown* GetGraphicViewer() override { return viewer_; }
  /// Also empties the tree and the viewer.
  void DeleteWindow() override;

 protected:
  KIVFrmNavigGraphicWindow(const KIVString& name, KIVFrmEditor* editor);
  KIV3DViewpoint* GetViewpoint() { return viewer_->GetMainViewpoint(); }

 private:
  KIVNavigBox box_;
  KIV3DViewer_var viewer_;
};

/// The window that shows one model as the root of its tree and in its viewer. On a product, make
/// the one of CreateLWX (PrdViews.h): the viewer of this one misses components that come and go.
class KIVFrmGraphAnd3DWindow : public KIVFrmNavigGraphicWindow {
  KIV_CLASS(KIVFrmGraphAnd3DWindow)

 public:
  /// Opens the window: it becomes the current one of the layout, if there is one.
  KIVFrmGraphAnd3DWindow(const KIVString& name, const KIVBaseUnknown_var& model,
                         KIVFrmEditor* editor);

  KIVBaseUnknown* GetModel() const { return model_; }
  KIVFrmWindow* DuplicateWindow() override;
  /// Gives the copy the title, the projection and the tree settings of this window.
  void InitDuplicatedWindow(KIVFrmWindow* copy);
  /// Whether what is not being edited is dimmed.
  virtual int IsLowlightModeOn() { return 0; }

 private:
  KIVBaseUnknown_var model_;
};
