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
    if (const KIVIRedrawEvent_var node = element) node->RefreshState();
  }
}

}  // namespace

KIVFrmEditor::KIVFrmEditor(KIVDocument* document) : document_(document), use_(document) {
  KIVFrameState::Get().editors.emplace_back(this);
}

KIVFrmEditor::~KIVFrmEditor() = default;

KIVFrmEditor* KIVFrmEditor::GetCurrentEditor() { return KIVFrameState::Get().currentEditor; }

KIVDocument* KIVFrmEditor::GetDocument() const {
  return document_ && !document_->IsNull() ? document_.Get() : nullptr;
}

void KIVFrmEditor::SetUIActiveObject(const KIVPathElement& path) {
  const KIVFrmEditor_var keptAlive(this);
  RedrawNodes(uiActive_);
  uiActive_ = path;
  RedrawNodes(uiActive_);
  PublishOnLayout(UIACTIVEOBJECT_CHANGED, this);
  Publish(this, UIACTIVEOBJECT_CHANGECOMPLETED, this);
}

void KIVFrmEditor::SetDocumentName(const KIVUnicodeString& name) {
  for (KIVFrmWindow* const window : windows_) window->SetBaseName(name);
}

void KIVFrmEditor::Activate() {
  KIVFrmLayout* const layout = KIVFrmLayout::GetCurrentLayout();
  if (!layout || closed_) return;
  if (!windows_.IsEmpty()) layout->SetCurrentWindow(windows_[1]);
  SetCurrent(this);
}

void KIVFrmEditor::Close() {
  if (std::exchange(closed_, true)) return;
  const KIVFrmEditor_var keptAlive(this);
  const std::vector<KIVFrmWindow_var> windows(windows_.begin(), windows_.end());
  for (const KIVFrmWindow_var& window : windows) window->DeleteWindow();
  if (GetCurrentEditor() == this) SetCurrent(nullptr);
  selection_.Empty();
  uiActive_ = KIVPathElement();
  use_.reset();
  std::erase(KIVFrameState::Get().editors, keptAlive);
  PublishOnLayout(EDITOR_CLOSE_ENDED, this);
}

void KIVFrmEditor::SetCurrent(KIVFrmEditor* editor) {
  if (editor && editor->closed_) editor = nullptr;
  KIVFrmEditor* const former = std::exchange(KIVFrameState::Get().currentEditor, editor);
  if (former == editor) return;
  if (former) PublishOnLayout(EDITOR_DEACTIVATED, former);
  if (editor) PublishOnLayout(EDITOR_ACTIVATED, editor);
}

KIVFrmEditor* KIVAfrGetEditorFromDocument(KIVDocument* document) {
  for (const KIVFrmEditor_var& editor : KIVFrameState::Get().editors) {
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
