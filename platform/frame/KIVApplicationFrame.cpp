#include "platform/frame/KIVApplicationFrame.h"

#include "platform/frame/KIVFrameState.h"
#include "platform/frame/KIVFrmLayout.h"
#include "platform/frame/KIVFrmWindow.h"

KIV_DEFINE_CLASS(KIVApplicationFrame, KIVBaseUnknown, KIVImplementation)

namespace {

// One of the two windows that the frame makes. It is visible from the start, and nobody has to
// answer it.
class FrameWindow final : public KIVDialog {
 public:
  FrameWindow(KIVDialog* parent, const char* name) : KIVDialog(parent, name) {
    SetVisibility(KIVDlgShow);
  }

 private:
  void OnShow() override {}
};

}  // namespace

KIVApplicationFrame::KIVApplicationFrame(const KIVUnicodeString& workshop)
    : workshop_(workshop),
      mainWindow_(KIVNew<FrameWindow>(nullptr, "MainWindow")),
      documentWindow_(KIVNew<FrameWindow>(mainWindow_, "DocumentWindow")),
      layout_(KIVNew<KIVFrmLayout>()) {
  KIVFrameState& state = KIVFrameState::Get();
  KIV_ASSERT(!state.frame);
  state.frame = this;
  state.layout = layout_;
}

KIVApplicationFrame::~KIVApplicationFrame() {
  const KIVListPtrKIVFrmWindow windows = layout_->GetWindowList();
  for (KIVFrmWindow* const window : windows) {
    if (layout_->GetWindowList().Locate(window)) window->DeleteWindow();
  }
  KIVFrameState& state = KIVFrameState::Get();
  if (state.frame != this) return;
  state.frame = nullptr;
  state.layout = nullptr;
  state.currentEditor = nullptr;
}

KIVApplicationFrame* KIVApplicationFrame::GetFrame() { return KIVFrameState::Get().frame; }

KIVDialog* KIVApplicationFrame::GetMainWindow() {
  const KIVApplicationFrame* const frame = GetFrame();
  return frame ? frame->mainWindow_.Get() : nullptr;
}
