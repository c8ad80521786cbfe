/*
 * Finds the document that a command is meant for and passes the command on to it. An engine with
 * an editor keeps to that editor's document. The session's engine has no editor and looks up the
 * current one at each Undo or Redo, while its Empty goes through all documents of the session.
 */
#include "platform/frame/KIVDiaNoEngine.h"

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVFeatureStore.h"
#include "platform/feature/KIVSpecTransaction.h"
#include "platform/frame/KIVFrmEditor.h"
#include "platform/system/KIVSessionState.h"

KIVDiaNoEngine* KIVDiaNoEngine::GetNoEngine() { return &KIVSessionState<KIVDiaNoEngine>(); }

int KIVDiaNoEngine::GetUndoRedoMode() { return KIVSpecGetUndoRedoMode(); }

bool KIVDiaNoEngine::Empty() {
  KIVListPtrKIVDocument documents;
  if (!m_editor) {
    documents = KIVSession::GetPtrSession()->GetDocuments();
  } else if (KIVDocument* const document = GetDocument()) {
    documents.Append(document);
  }
  bool hasDropped = false;
  for (KIVDocument* const document : documents) {
    const KIVFeatureStore* const store = KIVFeatureStore::Of(document);
    // The history must be looked at before EmptyUndo drops it. Once one is found, the other stores
    // are not asked, but their documents are still emptied.
    hasDropped = hasDropped || (store && store->HasHistory());
    document->EmptyUndo();
  }
  return hasDropped;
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
  const KIVFrmEditor* const editor = m_editor ? m_editor : KIVFrmEditor::GetCurrentEditor();
  return editor ? editor->GetDocument() : nullptr;
}
