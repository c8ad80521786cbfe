#pragma once

#include <optional>

#include "platform/document/KIVDocumentLock.h"
#include "platform/frame/KIVCSO.h"
#include "platform/frame/KIVDiaNoEngine.h"
#include "platform/system/KIVUnicodeString.h"
#include "platform/visualization/KIVPathElement.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVFrmEditor)
KIV_DECLARE(KIVFrmWindow)
KIV_DECLARE(KIVCCPDropSource)
KIV_DECLARE(KIVCCPDropTarget)

/// Marks an editor from which objects can be dragged.
class KIVCCPDropSource : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVCCPDropSource)

 public:
  explicit KIVCCPDropSource(KIVFrmEditor*) {}
};

/// Marks an editor on which objects can be dropped.
class KIVCCPDropTarget : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVCCPDropTarget)

 public:
  explicit KIVCCPDropTarget(KIVFrmEditor*) {}
};

/// Edits one document. KIVIEditor::GetEditor of the document makes it, also in batch. The session
/// holds a reference on it until Close.
class KIVFrmEditor : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVFrmEditor)

 public:
  // Events. They are published on the current layout, and pass the editor as `sent`.
  static const char* const EDITOR_ACTIVATED;
  static const char* const EDITOR_DEACTIVATED;
  static const char* const UIACTIVEOBJECT_CHANGED;
  /// Sent after UIACTIVEOBJECT_CHANGED, and published on the editor itself.
  static const char* const UIACTIVEOBJECT_CHANGECOMPLETED;
  /// Sent when the editor has been closed. Its pointer may only be compared, not used.
  static const char* const EDITOR_CLOSE_ENDED;

  ~KIVFrmEditor() override;

  /// The editor of the current window; null when there is none, as in batch.
  static KIVFrmEditor* GetCurrentEditor();

  /// The document; null once it is closed or unloaded.
  KIVDocument* GetDocument() const;
  /// The path of the object that is being edited. At first that is the model of the editor's first
  /// window; without a window the path is empty. Copy the path to walk it with its cursor.
  const KIVPathElement& GetUIActiveObject() const { return m_uiActive; }
  /// Sets the object that is being edited. Sends both UIACTIVEOBJECT events, even if the path is
  /// the same as before, and redraws the nodes of the old and the new object.
  void SetUIActiveObject(const KIVPathElement& path);
  KIVCSO* GetCSO() { return &m_selection; }
  KIVDiaNoEngine* GetNoEngine() { return &m_history; }
  /// Gives the editor's windows a new title, after the document has got a new name.
  void SetDocumentName(const KIVUnicodeString& name);

  // An editor with a drop source lets objects be dragged from it; one with a drop target lets them
  // be dropped on it. The editor takes a reference on both.
  void SetDropSource(KIVCCPDropSource* source) { m_dropSource = source; }
  KIVCCPDropSource* GetDropSource() const { return m_dropSource; }
  void SetDropTarget(KIVCCPDropTarget* target) { m_dropTarget = target; }
  KIVCCPDropTarget* GetDropTarget() const { return m_dropTarget; }

  /// Makes this the current editor and brings its first window to the front. Does nothing without a
  /// frame.
  void Activate();
  /// Closes the windows of the editor, then the editor. The document stays open. When the last
  /// window is closed, the editor is closed, too.
  void Close();

 protected:
  explicit KIVFrmEditor(KIVDocument* document);

 private:
  friend class KIVFrmLayout;
  friend class KIVFrmWindow;
  static void SetCurrent(KIVFrmEditor* editor);

  KIVDocument_var m_document;
  std::optional<KIVDocumentInUse> m_use;  // keeps the document in use until the editor is closed
  KIVListPtrKIVFrmWindow m_windows;
  KIVPathElement m_uiActive;
  KIVCSO m_selection;
  KIVDiaNoEngine m_history{this};
  KIVCCPDropSource_var m_dropSource;
  KIVCCPDropTarget_var m_dropTarget;
  bool m_closed = false;
};

/// The editor of a document with a tree and a 3D view.
class KIVFrmObjectEditor : public KIVFrmEditor {
  KIV_CLASS(KIVFrmObjectEditor)

 public:
  explicit KIVFrmObjectEditor(KIVDocument* document) : KIVFrmEditor(document) {}
};

/// The document's first open editor, borrowed; null when it has none. Never makes one.
KIVFrmEditor* KIVAfrGetEditorFromDocument(KIVDocument* document);
int KIVDocGetEditorCount(KIVDocument* document);
