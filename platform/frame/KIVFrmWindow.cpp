/*
 * Registers a window with its editor and the layout when it opens, and takes it out of both when
 * it closes.
 */
#include "platform/frame/KIVFrmWindow.h"

#include "platform/document/KIVDocument.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVFrmLayout.h"

KIV_DEFINE_CLASS(KIVFrmWindow, KIVDialog, KIVImplementation)

KIVFrmWindow::KIVFrmWindow(const KIVString& name, KIVFrmEditor* editor)
    : KIVDialog(KIVApplicationFrame::GetMainWindow(), name), m_editor(editor) {
  if (editor && editor->GetDocument()) SetBaseName(editor->GetDocument()->displayName());
}

KIVFrmWindow::~KIVFrmWindow() {
  // Covers a window that is destroyed without DeleteWindow. This does not close the editor.
  if (m_editor) m_editor->m_windows.RemoveValue(this);
}

void KIVFrmWindow::Open(KIVBaseUnknown* model) {
  SetVisibility(KIVDlgShow);
  if (m_editor) {
    m_editor->m_windows.Append(this);
    // An active object that is already set stays, so a second window does not change what is being
    // edited.
    if (m_editor->m_uiActive.GetSize() == 0) m_editor->m_uiActive.AddChildElement(model);
  }
  if (KIVFrmLayout* const layout = KIVFrmLayout::GetCurrentLayout()) layout->Add(*this);
}

void KIVFrmWindow::DeleteWindow() {
  SetVisibility(KIVDlgHide);
  if (KIVFrmLayout* const layout = KIVFrmLayout::GetCurrentLayout()) layout->Remove(*this);
  // RemoveValue succeeds only while the window is listed, so a second DeleteWindow does not close
  // the editor again.
  if (m_editor && m_editor->m_windows.RemoveValue(this) && m_editor->m_windows.IsEmpty()) {
    m_editor->Close();
  }
}
