#pragma once

// Internal to the document library.

#include <vector>

#include "platform/document/KIVContainer.h"
#include "platform/document/KIVDocId.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentType.h"
#include "platform/document/KIVPointedDocuments.h"
#include "platform/document/file/KIVDocumentFile.h"
#include "platform/feature/KIVFeatureStore.h"

/// All that a document knows, and what its feature store sees of it.
struct KIVDocumentState final : KIVFeatureHost {
  enum class Stage { Reading, StartingUp, Open, Closing, Closed };

  KIVDocumentState(KIVDocument& owner, const char* lateType);

  /// Adds a container without running its KIVInit. The root container goes first and gives the
  /// document its UUID.
  KIVContainer& AddContainer(const KIVContainer::Description& description, bool isRoot);
  KIVContainer* RootContainer() const { return hasRoot ? containers.front().Get() : nullptr; }
  KIVContainer* FindContainer(const KIVUnicodeString& identifier) const;

  bool IsClipboard() const { return type.content == KIVDocumentType::Content::Clipboard; }
  bool IsLeaving() const { return stage >= Stage::Closing; }
  /// Whether a command has made the document and the user has undone that. Only an edit makes it
  /// worth a save again.
  bool IsTakenBack() const { return !isSaved && !dirty; }

  KIVDocument* GetDocument() override { return &document; }
  void MarkChanged() override;
  void MarkOutdatedByLoad() override {
    if (!IsTakenBack()) MarkChanged();
  }
  KIVPointedDocument* GetEntry(KIVDocument* target) override;
  KIVIDocId* GetId(KIVPointedDocument* entry) override;
  void CountLinks(KIVPointedDocument* entry, int change) override;
  KIVDocument* Follow(KIVPointedDocument* entry, int flavor) override;
  bool CanFollow(KIVPointedDocument* entry) override;
  void ForgetFailure(KIVPointedDocument* entry) override;
  void ReportLostObject(KIVPointedDocument* entry) override;
  _SEQUENCE_octet Encode(const KIVFeatureLink& link) override;
  bool Decode(const _SEQUENCE_octet& bytes, KIVFeatureLink& link) override;

  KIVDocument& document;
  const KIVDocumentType& type;
  Stage stage = Stage::Reading;

  // Identity
  KIVDocId_var id;
  KIVUuid uuid;                        ///< Nil for a foreign file.
  KIVIDocEnvironment_var environment;  ///< Empty: the file environment.

  // The file
  KIVDocumentFile file;
  KIVUnicodeString readFrom;  ///< The file being read: links are relative to its folder.
  KIVUnicodeString savingAs;  ///< The path that a save under way will give it.
  KIVUnicodeString usedIn;    ///< The folder of the last document that had used it and has closed.
  KIVUnicodeString behind;    ///< KIVDocId::FileBehind of its path; KIVDocumentTable sets it.
  long long modified = 0;
  int dirty = 0;             ///< See KIVDocument::GetDirty.
  bool tellsOfEdit = false;  ///< Until its next change: see FIRST_EDIT.
  bool isSaved = false;
  bool isReadOnly = false;
  bool isReadOnlyByFile = false;  ///< ComputeReadOnly has found that the file may not be written.
  bool isNameProposed = false;    ///< See KIVDocument::ProposeStorageName.

  // What keeps it in session, besides unsaved changes and links
  /// A program has called New or Open for it, so it does not close with the documents that point at
  /// it.
  bool isWanted = false;
  bool isOpening = false;
  bool isOnlyRead = false;  ///< See KIVUnloadAfterReading.
  /// For each lock, the document whose undo history needs it, or null.
  std::vector<const KIVDocument*> locks;
  int keeps = 0;

  // Content. The store comes last, so that it ends first.
  std::vector<KIVContainer_var> containers;
  bool hasRoot = false;
  KIVContainer_var compound;
  KIVBaseUnknown_var drawableRoot;
  /// The root product that was found last, so that an insertion need not search for it.
  KIVBaseUnknown_var rootProduct;
  KIVPointedDocuments pointed{*this};
  std::vector<KIVPointedDocument*> pointedBy;  ///< All that are bound to it, of any document.
  KIVFeatureStore store{*this};
};
