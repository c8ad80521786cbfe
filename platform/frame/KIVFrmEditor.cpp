/*
 * Manages the life of editors and tells listeners about it. An editor enters itself in
 * KIVFrameState when it is made, may become the current one through Activate, and leaves the list
 * in Close. Changes of the current editor made here go through SetCurrent, which also sends the
 * events. Most events go to the current layout, so without a layout they are not sent.
 */
#include "platform/frame/KIVFrmEditor.h"

#include <algorithm>

#include "platform/document/KIVDocument.h"
#include "platform/frame/KIVFrameState.h"
#include "platform/frame/KIVFrmLayout.h"
#include "platform/frame/KIVFrmWindow.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/tree/KIVIRedrawEvent.h"

KIV_DEFINE_CLASS(KIVFrmEditor, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIVFrmObjectEditor, KIVFrmEditor, KIVImplementation)
KIV_DEFINE_CLASS(KIVCCPDropSource, KIVBaseUnknown, KIVImplementation)
KIV_DEFINE_CLASS(KIVCCPDropTarget, KIVBaseUnknown, KIVImplementation)

const char* const KIVFrmEditor::EDITOR_ACTIVATED = "EDITOR_ACTIVATED";
const char* const KIVFrmEditor::EDITOR_DEACTIVATED = "EDITOR_DEACTIVATED";
const char* const KIVFrmEditor::UIACTIVEOBJECT_CHANGED = "UIACTIVEOBJECT_CHANGED";
const char* const KIVFrmEditor::UIACTIVEOBJECT_CHANGECOMPLETED = "UIACTIVEOBJECT_CHANGECOMPLETED";
const char* const KIVFrmEditor::EDITOR_CLOSE_ENDED = "EDITOR_CLOSE_ENDED";

namespace {

void Publish(KIVBaseUnknown* publisher, const char* event, KIVFrmEditor* editor) {
  const KIVLastErrorScope notTheirs;
  DispatchCallbacks(publisher, event, nullptr, editor);
}

void PublishOnLayout(const char* event, KIVFrmEditor* editor) {
  if (KIVFrmLayout* const layout = KIVFrmLayout::GetCurrentLayout()) Publish(layout, event, editor);
}

// Draws the nodes of all elements of the path again: the tree marks the edited object on the node
// of the nearest product above it.
void RedrawNodes(const KIVPathElement& path) {
  for (const KIVBaseUnknown_var& element : path) {
    // Elements that do not offer KIVIRedrawEvent have no node to draw and are skipped.
    if (const KIVIRedrawEvent_var node = element) node->RefreshState();
  }
}

}  // namespace

KIVFrmEditor::KIVFrmEditor(KIVDocument* document) : m_document(document), m_use(document) {
  // This reference keeps the editor alive when its maker holds none; Close gives it up.
  KIVFrameState::Get().editors.emplace_back(this);
}

KIVFrmEditor::~KIVFrmEditor() = default;

KIVFrmEditor* KIVFrmEditor::GetCurrentEditor() { return KIVFrameState::Get().currentEditor; }

KIVDocument* KIVFrmEditor::GetDocument() const {
  // The pointer can still be set after the document itself has gone, so both are checked.
  return m_document && !m_document->IsNull() ? m_document.Get() : nullptr;
}

void KIVFrmEditor::SetUIActiveObject(const KIVPathElement& path) {
  // A listener of the first event may close the editor, which drops the session's reference before
  // the second event is sent.
  const KIVFrmEditor_var keptAlive(this);
  RedrawNodes(m_uiActive);
  m_uiActive = path;
  RedrawNodes(m_uiActive);
  PublishOnLayout(UIACTIVEOBJECT_CHANGED, this);
  Publish(this, UIACTIVEOBJECT_CHANGECOMPLETED, this);
}

void KIVFrmEditor::SetDocumentName(const KIVUnicodeString& name) {
  for (KIVFrmWindow* const window : m_windows) window->SetBaseName(name);
}

void KIVFrmEditor::Activate() {
  KIVFrmLayout* const layout = KIVFrmLayout::GetCurrentLayout();
  if (!layout || m_closed) return;
  // Positions in the list start at 1. If the layout has already made this editor the current one,
  // SetCurrent below finds no change and sends nothing.
  if (!m_windows.IsEmpty()) layout->SetCurrentWindow(m_windows[1]);
  SetCurrent(this);
}

void KIVFrmEditor::Close() {
  // Deleting the last window closes its editor, too, so this method can be entered again from the
  // loop below. The flag is set first to end that second call at once.
  if (std::exchange(m_closed, true)) return;
  const KIVFrmEditor_var keptAlive(this);
  // Deleting a window may change m_windows, so the loop uses a copy, whose references also keep
  // each window alive during its turn.
  const std::vector<KIVFrmWindow_var> windows(m_windows.begin(), m_windows.end());
  for (const KIVFrmWindow_var& window : windows) window->DeleteWindow();
  if (GetCurrentEditor() == this) SetCurrent(nullptr);
  m_selection.Empty();
  m_uiActive = KIVPathElement();
  m_use.reset();
  // The editor leaves the list before the event is sent. If a document has two editors and one
  // closes, a listener that calls KIVDocGetEditorCount gets 1.
  std::erase(KIVFrameState::Get().editors, keptAlive);
  PublishOnLayout(EDITOR_CLOSE_ENDED, this);
}

void KIVFrmEditor::SetCurrent(KIVFrmEditor* editor) {
  // A closed editor cannot become current again; asking for it leaves no current editor.
  if (editor && editor->m_closed) editor = nullptr;
  // The new value is in place before any event is sent, so listeners of both events get it from
  // GetCurrentEditor. In a change from one editor to another, the former is reported first.
  KIVFrmEditor* const former = std::exchange(KIVFrameState::Get().currentEditor, editor);
  if (former == editor) return;
  if (editor) RedrawNodes(editor->m_uiActive);  // only the current editor gives a node its mark
  if (former) PublishOnLayout(EDITOR_DEACTIVATED, former);
  if (editor) PublishOnLayout(EDITOR_ACTIVATED, editor);
}

KIVFrmEditor* KIVAfrGetEditorFromDocument(KIVDocument* document) {
  for (const KIVFrmEditor_var& editor : KIVFrameState::Get().editors) {
    // GetDocument returns null for an editor whose document has gone, so without the first test a
    // null argument would match such an editor.
    if (document && editor->GetDocument() == document) return editor;
  }
  return nullptr;
}

int KIVDocGetEditorCount(KIVDocument* document) {
  const std::vector<KIVFrmEditor_var>& editors = KIVFrameState::Get().editors;
  return static_cast<int>(std::count_if(editors.begin(), editors.end(), [&](const auto& editor) {
    return document && editor->GetDocument() == document;
  }));
}
