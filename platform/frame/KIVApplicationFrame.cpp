/*
 * Builds the session's frame and takes it down again. The constructor makes the windows and the
 * layout and enters itself in KIVFrameState, where the static getters look it up. The destructor
 * closes the layout's windows while that entry still stands, and clears it afterwards.
 */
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
    // This reaches the OnShow below, not the one of KIVDialog, so the window takes no script and
    // adds no line to the log.
    SetVisibility(KIVDlgShow);
  }

 private:
  void OnShow() override {}
};

}  // namespace

KIVApplicationFrame::KIVApplicationFrame(const KIVUnicodeString& workshop)
    : m_workshop(workshop),
      m_mainWindow(KIVNew<FrameWindow>(nullptr, "MainWindow")),
      m_documentWindow(KIVNew<FrameWindow>(m_mainWindow, "DocumentWindow")),
      m_layout(KIVNew<KIVFrmLayout>()) {
  KIVFrameState& state = KIVFrameState::Get();
  KIV_ASSERT(!state.frame);
  state.frame = this;
  state.layout = m_layout;
}

KIVApplicationFrame::~KIVApplicationFrame() {
  const KIVListPtrKIVFrmWindow windows = m_layout->GetWindowList();
  for (KIVFrmWindow* const window : windows) {
    // The loop runs over a copy, since closing a window may change the layout's list. A window
    // that has left the list in the meantime is skipped, and its pointer is not used.
    if (m_layout->GetWindowList().Locate(window)) window->DeleteWindow();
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
  return frame ? frame->m_mainWindow.Get() : nullptr;
}
