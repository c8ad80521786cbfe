/*
 * Fills a window's tree and 3D viewpoint with one model, and empties both when the window closes.
 * The base class owns the tree and the viewer; the derived constructor puts the model into each
 * before Open registers the window. Duplicating runs that constructor again on the same model and
 * then copies the view settings.
 */
#include "platform/frame/KIVFrmGraphAnd3DWindow.h"

#include "platform/visualization/KIVVisManager.h"

KIV_DEFINE_CLASS(KIVFrmNavigGraphicWindow, KIVFrmWindow, KIVImplementation)
KIV_DEFINE_CLASS(KIVFrmGraphAnd3DWindow, KIVFrmNavigGraphicWindow, KIVImplementation)

KIVFrmNavigGraphicWindow::KIVFrmNavigGraphicWindow(const KIVString& name, KIVFrmEditor* editor)
    : KIVFrmWindow(name, editor), m_viewer(KIVNew<KIV3DViewer>()) {}

void KIVFrmNavigGraphicWindow::DeleteWindow() {
  // Both views are emptied here and not in a destructor, because the window object can outlive its
  // closing as long as somebody holds it.
  m_box.RemoveAllRoots();
  if (KIVVisManager* const manager = KIVVisManager::GetVisManager())
    manager->Detach(GetViewpoint());
  KIVFrmWindow::DeleteWindow();
}

KIVFrmGraphAnd3DWindow::KIVFrmGraphAnd3DWindow(const KIVString& name,
                                               const KIVBaseUnknown_var& model,
                                               KIVFrmEditor* editor)
    : KIVFrmNavigGraphicWindow(name, editor), m_model(model) {
  GetGraphViewer()->AddRoot(model);
  if (KIVVisManager* const manager = KIVVisManager::GetVisManager()) {
    KIVPathElement root(model);
    // A model without a 3D view is shown in the tree alone.
    (void)manager->AttachTo(&root, GetViewpoint());
  }
  Open(model);
}

KIVFrmWindow* KIVFrmGraphAnd3DWindow::DuplicateWindow() {
  KIVFrmWindow* const copy = new KIVFrmGraphAnd3DWindow(GetName(), m_model, GetEditor());
  InitDuplicatedWindow(copy);
  return copy;
}

void KIVFrmGraphAnd3DWindow::InitDuplicatedWindow(KIVFrmWindow* copy) {
  if (!copy) return;
  copy->SetBaseName(GetBaseName());
  // The copy may be of another window class, without a tree or a 3D viewer. Settings for a missing
  // part are skipped.
  if (KIVNavigBox* const box = copy->GetGraphViewer()) {
    *box->GetController() = *GetGraphViewer()->GetController();
    box->SetHorizontalCentered(GetGraphViewer()->GetHorizontalCentered());
  }
  if (const KIV3DViewer_var viewer = copy->GetGraphicViewer()) {
    viewer->GetMainViewpoint()->SetProjectionType(GetViewpoint()->GetProjectionType());
  }
}
