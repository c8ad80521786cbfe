#pragma once

#include "platform/system/KIVBaseUnknown.h"

class KIVDocument;
class KIVFrmEditor;

/// Undo and redo as the user interface sees them: of one editor's document, or of the session.
class KIVDiaNoEngine {
 public:
  /// Null: of the session.
  explicit KIVDiaNoEngine(KIVFrmEditor* editor = nullptr) : editor_(editor) {}
  /// That of the session; never null, also in batch.
  static KIVDiaNoEngine* GetNoEngine();

  /// 0 none, 1 an undo, 2 a redo is under way.
  int GetUndoRedoMode();
  /// Drops the history of the editor's document, or of all documents. Allowed at any time. Answers
  /// whether there was any.
  bool Empty();
  /// The session's engine acts on the current editor. S_FALSE when there is nothing to do.
  HRESULT Undo();
  HRESULT Redo();

 private:
  KIVDocument* GetDocument() const;
  KIVFrmEditor* editor_;
};
