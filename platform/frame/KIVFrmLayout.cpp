/*
 * Keeps the open windows and ties the one in front to the current editor, which changes when a
 * window is added or the current one is removed.
 */
#include "platform/frame/KIVFrmLayout.h"

#include "platform/frame/KIVFrameState.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/frame/KIVFrmWindow.h"

KIV_DEFINE_CLASS(KIVFrmLayout, KIVBaseUnknown, KIVImplementation)

KIVFrmLayout* KIVFrmLayout::GetCurrentLayout() { return KIVFrameState::Get().layout; }

void KIVFrmLayout::SetCurrentWindow(KIVFrmWindow* window) {
  if (!m_windows.Locate(window)) return;
  m_current = window;
  KIVFrmEditor::SetCurrent(window->GetEditor());
}

void KIVFrmLayout::Add(KIVFrmWindow& window) {
  window.AddRef();
  m_windows.Append(&window);
  SetCurrentWindow(&window);
}

void KIVFrmLayout::Remove(KIVFrmWindow& window) {
  if (!m_windows.RemoveValue(&window)) return;
  // Adopt takes over the reference counted in Add, so the window survives the call that closes it.
  KIVFrameState::Get().ReleaseLater(KIVBaseUnknown_var::Adopt(&window));
  if (m_current != &window) return;
  // The list counts from 1, so this is the last window in it.
  m_current = m_windows.IsEmpty() ? nullptr : m_windows[m_windows.Size()];
  KIVFrmEditor::SetCurrent(m_current ? m_current->GetEditor() : nullptr);
}
