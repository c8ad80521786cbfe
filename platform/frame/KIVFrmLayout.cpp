#include "platform/frame/KIVFrmLayout.h"

#include "platform/frame/KIVFrameState.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVFrmWindow.h"

KIV_DEFINE_CLASS(KIVFrmLayout, KIVBaseUnknown, KIVImplementation)

KIVFrmLayout* KIVFrmLayout::GetCurrentLayout() { return KIVFrameState::Get().layout; }

void KIVFrmLayout::SetCurrentWindow(KIVFrmWindow* window) {
  if (!windows_.Locate(window)) return;
  current_ = window;
  KIVFrmEditor::SetCurrent(window->GetEditor());
}

void KIVFrmLayout::Add(KIVFrmWindow& window) {
  window.AddRef();
  windows_.Append(&window);
  SetCurrentWindow(&window);
}

void KIVFrmLayout::Remove(KIVFrmWindow& window) {
  if (!windows_.RemoveValue(&window)) return;
  KIVFrameState::Get().ReleaseLater(KIVBaseUnknown_var::Adopt(&window));
  if (current_ != &window) return;
  current_ = windows_.IsEmpty() ? nullptr : windows_[windows_.Size()];
  KIVFrmEditor::SetCurrent(current_ ? current_->GetEditor() : nullptr);
}
