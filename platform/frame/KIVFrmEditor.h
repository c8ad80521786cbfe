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

/// One document being edited. It is made by the document's KIVIEditor, also in batch. Beside its
/// maker's reference the session holds one until Close.
class KIVFrmEditor : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVFrmEditor)

 public:
  // Events, sent with the editor as data and published on the current layout.
  static const char* const EDITOR_ACTIVATED;
  static const char* const EDITOR_DEACTIVATED;
  static const char* const UIACTIVEOBJECT_CHANGED;
  /// Follows UIACTIVEOBJECT_CHANGED, and is published on the editor itself.
  static const char* const UIACTIVEOBJECT_CHANGECOMPLETED;
  /// The editor is closed: the pointer is good for comparing only.
  static const char* const EDITOR_CLOSE_ENDED;

  ~KIVFrmEditor() override;

  /// The editor of the current window; null in batch.
  static KIVFrmEditor* GetCurrentEditor();

  /// Null once the document is closed or unloaded.
  KIVDocument* GetDocument() const;
  /// The path of the object being edited: at first the model of the editor's first window, empty
  /// without one. Copy it to use its cursor.
  const KIVPathElement& GetUIActiveObject() const { return uiActive_; }
  /// Sends both events, also for an equal path, and redraws the nodes of the old and the new
  /// object.
  void SetUIActiveObject(const KIVPathElement& path);
  KIVCSO* GetCSO() { return &selection_; }
  KIVDiaNoEngine* GetNoEngine() { return &history_; }
  /// The document got a new name: the titles of the editor's windows follow.
  void SetDocumentName(const KIVUnicodeString& name);

  // The editor takes its own reference.
  void SetDropSource(KIVCCPDropSource* source) { dropSource_ = source; }
  KIVCCPDropSource* GetDropSource() const { return dropSource_; }
  void SetDropTarget(KIVCCPDropTarget* target) { dropTarget_ = target; }
  KIVCCPDropTarget* GetDropTarget() const { return dropTarget_; }

  /// Makes it the current editor and brings its first window to the front. Nothing happens without
  /// a frame.
  void Activate();
  /// Closes its windows, then the editor; the document stays open. Closing the last window does
  /// the same.
  void Close();

 protected:
  explicit KIVFrmEditor(KIVDocument* document);

 private:
  friend class KIVFrmLayout;
  friend class KIVFrmWindow;
  static void SetCurrent(KIVFrmEditor* editor);

  KIVDocument_var document_;
  std::optional<KIVDocumentInUse> use_;  // until it closes
  KIVListPtrKIVFrmWindow windows_;
  KIVPathElement uiActive_;
  KIVCSO selection_;
  KIVDiaNoEngine history_{this};
  KIVCCPDropSource_var dropSource_;
  KIVCCPDropTarget_var dropTarget_;
  bool closed_ = false;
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
