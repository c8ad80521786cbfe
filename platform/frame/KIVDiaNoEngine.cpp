#include "platform/frame/KIVDiaNoEngine.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/system/KIVSessionState.h"

KIVDiaNoEngine* KIVDiaNoEngine::GetNoEngine() { return &KIVSessionState<KIVDiaNoEngine>(); }

int KIVDiaNoEngine::GetUndoRedoMode() { return KIVSpecGetUndoRedoMode(); }

void KIVDiaNoEngine::Empty() {
  if (!editor_) {
    for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) {
      document->EmptyUndo();
    }
  } else if (KIVDocument* const document = GetDocument()) {
    document->EmptyUndo();
  }
}

HRESULT KIVDiaNoEngine::Undo() {
  KIVDocument* const document = GetDocument();
  return document ? document->Undo() : S_FALSE;
}

HRESULT KIVDiaNoEngine::Redo() {
  KIVDocument* const document = GetDocument();
  return document ? document->Redo() : S_FALSE;
}

KIVDocument* KIVDiaNoEngine::GetDocument() const {
  const KIVFrmEditor* const editor = editor_ ? editor_ : KIVFrmEditor::GetCurrentEditor();
  return editor ? editor->GetDocument() : nullptr;
}
