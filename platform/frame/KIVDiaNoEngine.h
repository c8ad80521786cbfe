#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;
class KIVFrmEditor;

/// The commands undo and redo of the user interface, for one editor or for the session.
class KIVDiaNoEngine {
 public:
  /// Undoes in the document of `editor` or, when it is null, in that of the current editor.
  explicit KIVDiaNoEngine(KIVFrmEditor* editor = nullptr) : m_editor(editor) {}
  /// The engine of the session; never null, also in batch.
  static KIVDiaNoEngine* GetNoEngine();

  /// 1 while an undo is running, 2 while a redo is running, else 0.
  int GetUndoRedoMode();
  /// Drops the history of the editor's document; the session's engine drops that of all documents.
  /// May be called at any time. Returns whether there was a history.
  bool Empty();
  /// Takes the last step back. The session's engine does so in the document of the current editor.
  /// S_FALSE when there is nothing to undo.
  HRESULT Undo();
  HRESULT Redo();

 private:
  KIVDocument* GetDocument() const;
  KIVFrmEditor* m_editor;
};
