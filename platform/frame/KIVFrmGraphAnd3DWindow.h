#pragma once

#include "platform/frame/KIVFrmWindow.h"
#include "platform/tree/KIVNavigBox.h"
#include "platform/visualization/KIV3DViewer.h"

KIV_DECLARE(KIVFrmGraphAnd3DWindow)

/// The base class of windows with a tree and a 3D viewer.
class KIVFrmNavigGraphicWindow : public KIVFrmWindow {
  KIV_CLASS(KIVFrmNavigGraphicWindow)

 public:
  KIVNavigBox* GetGraphViewer() override { return &m_box; }
  KIVBaseUnknown* GetGraphicViewer() override { return m_viewer; }
  /// Closes the window, and empties its tree and its viewer.
  void DeleteWindow() override;

 protected:
  KIVFrmNavigGraphicWindow(const KIVString& name, KIVFrmEditor* editor);
  KIV3DViewpoint* GetViewpoint() { return m_viewer->GetMainViewpoint(); }

 private:
  KIVNavigBox m_box;
  KIV3DViewer_var m_viewer;
};

/// A window that shows one model, as the root of its tree and in its 3D viewer. For a product use
/// the window that CreateLWX makes (PrdViews.h): the viewer of this one does not follow when
/// components are added or removed.
class KIVFrmGraphAnd3DWindow : public KIVFrmNavigGraphicWindow {
  KIV_CLASS(KIVFrmGraphAnd3DWindow)

 public:
  /// Opens the window. If there is a layout, it becomes the current window.
  KIVFrmGraphAnd3DWindow(const KIVString& name, const KIVBaseUnknown_var& model,
                         KIVFrmEditor* editor);

  KIVBaseUnknown* GetModel() const { return m_model; }
  KIVFrmWindow* DuplicateWindow() override;
  /// Gives the copy the title, the projection and the tree settings of this window.
  void InitDuplicatedWindow(KIVFrmWindow* copy);
  /// Whether objects that are not being edited are dimmed.
  virtual int IsLowlightModeOn() { return 0; }

 private:
  KIVBaseUnknown_var m_model;
};
