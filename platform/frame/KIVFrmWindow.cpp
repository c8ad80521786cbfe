#include "platform/frame/KIVFrmWindow.h"

#include "platform/document/KIVDocument.h"
#include "platform/frame/KIVApplicationFrame.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVFrmLayout.h"

KIV_DEFINE_CLASS(KIVFrmWindow, KIVDialog, KIVImplementation)

KIVFrmWindow::KIVFrmWindow(const KIVString& name, KIVFrmEditor* editor)
    : KIVDialog(KIVApplicationFrame::GetMainWindow(), name), editor_(editor) {
  if (editor && editor->GetDocument()) SetBaseName(editor->GetDocument()->displayName());
}

KIVFrmWindow::~KIVFrmWindow() {
  if (editor_) editor_->windows_.RemoveValue(this);
}

void KIVFrmWindow::Open(KIVBaseUnknown* model) {
  SetVisibility(KIVDlgShow);
  if (editor_) {
    editor_->windows_.Append(this);
    if (editor_->uiActive_.GetSize() == 0) editor_->uiActive_.AddChildElement(model);
  }
  if (KIVFrmLayout* const layout = KIVFrmLayout::GetCurrentLayout()) layout->Add(*this);
}

void KIVFrmWindow::DeleteWindow() {
  SetVisibility(KIVDlgHide);
  if (KIVFrmLayout* const layout = KIVFrmLayout::GetCurrentLayout()) layout->Remove(*this);
  if (editor_ && editor_->windows_.RemoveValue(this) && editor_->windows_.IsEmpty()) {
    editor_->Close();
  }
}
