#pragma once

#include <memory>

#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocId.h"
#include "platform/system/KIVBaseUnknown.h"
#include "platform/system/KIVList.h"
#include "platform/system/KIVUnicodeString.h"

KIV_DECLARE(KIVDocument)
KIV_DECLARE(KIVIDocEnvironment)
class KIVTime;
struct KIVDocumentState;

/// One document of the session; KIVDocumentServices makes and ends it. Its late type is the
/// document type and the suffix of its file ("KIVProduct"), and a kind of "KIVDocument". A document
/// that has left the session is a null object, and pointers to it stay callable as long as the
/// session lives. But when no handle holds it, the next document that is opened or made at the same
/// path may get the same address. Keep a handle against that.
class KIVDocument : public virtual KIVBaseUnknown {
  KIV_CLASS(KIVDocument)

 public:
  KIVDocument(const KIVDocument&) = delete;
  KIVDocument& operator=(const KIVDocument&) = delete;

  int IsNull() const override;

  // Names

  /// The full path. A bare file name is a proposal for the first save; empty: no name yet.
  KIVUnicodeString StorageName() const;
  /// Renames the document in the session; no file is touched. Open documents that point here count
  /// as changed, and so does this one, which has no file of its own any more. Nothing happens when
  /// another open document has that full path.
  void SetStorageName(const KIVUnicodeString& name);
  /// As SetStorageName, for a name that the program proposes and the user has not chosen. When the
  /// first save finds another file of that name in the folder, the document takes the next free
  /// name: "Part1 (2).KIVPart".
  void ProposeStorageName(const KIVUnicodeString& name);
  /// Whether nobody has chosen the name, or there is none yet.
  bool IsStorageNameProposed() const;
  /// The file name for the user; type and number ("KIVProduct2") while there is none.
  KIVUnicodeString displayName() const;
  /// The document's identifier. It stays the same object when the document is renamed.
  KIVIDocId_var GetDocId() const;
  KIVIDocEnvironment* GetDocEnvironment() const;
  /// Sets the environment and holds a reference on it. Null brings the file environment back.
  void SetDocEnvironment(KIVIDocEnvironment* environment);

  // State

  /// Whether the document was changed since it was read or last saved; 0 when it was not.
  int GetDirty() const;
  void SetDirty(int dirty);
  /// The value of GetDirty when only a start-up has changed the document, to bring older data up to
  /// date. It does so again at each open, until the document is saved.
  static constexpr int ByStartUp = 2;
  /// Whether there are changes that a close without a save would lose: any but those ByStartUp.
  bool HasEdits() const;
  /// Whether the document has a file of its own.
  int IsSaved() const;
  void SetSaveFlag(int saved);
  int IsReadOnly() const;
  void SetReadOnly(int readOnly);
  /// Asks the file whether it may be written, and keeps the answer for IsReadOnly.
  int ComputeReadOnly();
  /// Whether documents of this type can be saved: foreign files are never written.
  int SaveOperationAllowed() const;
  /// Whether somebody else has the file open. Always 0: files are not held open, and a save finds
  /// out whether somebody else has written its file.
  int IsOpenElsewhere() const;
  /// Whether the document is loaded and writable, and the open that loaded it has ended.
  int IsReadyForSynchronize() const;
  /// When its content last changed. Saved with it.
  HRESULT GetTimeStamp(KIVTime& time) const;
  void SetModificationTimer(const KIVTime& time);

  // Containers

  /// The root container when it answers the interface. Empty in a new document before its start-up.
  KIVBaseUnknown_var GetRootContainer(const char* interfaceName) const;
  /// Late type "KIVCompoundCont"; its members are the applicative containers.
  KIVIContainer_var GetCompoundContainer() const;

  // Neighbours: the open documents with a direct link, in a stable order. KIVIPointedSymbols also
  // lists those that are not open.

  KIVListPtrKIVDocument IsPointedBy(int = 1) const;
  KIVListPtrKIVDocument IsPointingAt() const;
  /// The same as IsPointingAt.
  KIVListPtrKIVDocument GetListDocumentToSave() const;

  // Undo

  /// Call these for a document that this one uses, or no longer uses. AddDocForUndo joins their
  /// histories, so each can take back what was done in the other. Repeated calls are harmless, and
  /// neither document keeps the other in session.
  void AddDocForUndo(KIVDocument* other);
  void RemoveDocForUndo(KIVDocument* other);
  int IsDocForUndo(KIVDocument* other) const;
  KIVListPtrKIVDocument GetDocsForUndo() const;
  /// Every container takes part in undo from its creation on, so this changes nothing.
  void AddTransactionsOnNewContainers(KIVIContainer* container);
  /// Undo takes back, and Redo repeats, the latest step that was made in this document, in one that
  /// uses it, or in any that these use. It does so in every document in which the step wrote.
  /// S_FALSE: no step is left. E_FAIL inside a transaction. E_OUTOFMEMORY: nothing was done.
  HRESULT Undo();
  HRESULT Redo();
  /// Drops all steps of undo and redo, with their records.
  void EmptyUndo();
  /// Events with a KIVSpecNotification, sent before and after each undo or redo. They are sent by
  /// every document in which the step wrote or registered a record, even if the step is not in the
  /// history of that document (KIVSpecStake::News).
  static const char* const BEFORE_UNDO_REDO;
  static const char* const UNDO_REDO;

  // Removal

  /// Whether the document can be closed: E_FAIL while a lock, or an open document that points at
  /// it, keeps it in session, else S_OK. Documents that would be closed with it do not count.
  HRESULT IsRemovable() const;
  /// Closes the document; without `force`, only if IsRemovable. For overrides of
  /// LifeCycleObject::remove; everybody else calls KIVDocumentServices::Remove.
  void RemoveBase(int force);

  /// For the document and feature libraries alone (KIVDocumentState.h).
  KIVDocumentState& State() const { return *m_state; }

 private:
  friend class KIVDocumentTable;
  /// Begin must follow, unless `state` is that of a closed document: then it makes a null object.
  KIVDocument(const char* type, std::shared_ptr<KIVDocumentState> state);
  ~KIVDocument() override;
  /// Gives the document a state of its own, with which it is a new one.
  void Begin(const char* type);

  std::shared_ptr<KIVDocumentState> m_state;
};
