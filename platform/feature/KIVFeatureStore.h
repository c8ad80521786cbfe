#pragma once

#include <functional>
#include <memory>

#include "platform/feature/KIVFeatureHost.h"
#include "platform/feature/KIVSpecTransaction.h"

KIV_DECLARE(KIVIContainer)

namespace kiv_feature {
struct Store;
}

/// The features of one document, with its links and its place in the undo history. For the
/// document library alone. Features are given and returned as their components, borrowed.
class KIVFeatureStore {
 public:
  explicit KIVFeatureStore(KIVFeatureHost& host);
  /// Ends the features that are left, as Close does, but without calling `remove` or the host.
  ~KIVFeatureStore();
  KIVFeatureStore(const KIVFeatureStore&) = delete;
  KIVFeatureStore& operator=(const KIVFeatureStore&) = delete;

  /// The store of the document; null when that is closed.
  static KIVFeatureStore* Of(const KIVDocument* document);
  KIVDocument* GetDocument() const;

  // Questions about any object; null, empty or false for what is no feature of a document

  /// The document of a feature, in constant time. Also for a removed feature, as long as it can
  /// come back.
  static KIVDocument* DocumentOf(const KIVBaseUnknown* feature);
  static KIVFeatureAddress AddressOf(const KIVBaseUnknown* feature);

  // Members

  /// Lets the container hold features. Borrowed: it must live until Close.
  void AddContainer(KIVIContainer* container);
  /// Visits the container's stored features that answer the interface (null: all), in order of
  /// creation, until `visit` answers false. `visit` may add and remove features. The time grows
  /// with the number visited, not with the size of the document.
  void VisitMembers(const KIVIContainer* container, const char* interfaceName,
                    const std::function<bool(KIVBaseUnknown*)>& visit) const;
  /// The live feature with that address; null for none. To find a copy, documents may be loaded, as
  /// far as the flavor allows.
  KIVBaseUnknown* Find(const KIVFeatureAddress& address, int flavor) const;

  // Links

  /// Turns the links into the document behind `entry` (null: into all documents) into plain
  /// pointers, if it is in session. Loads nothing. When a document is opened, call this before its
  /// start-up, on its own store and on the store of every document with links to it: otherwise its
  /// features would not know who uses them.
  void BindLinks(KIVPointedDocument* entry = nullptr);
  /// Whether a live feature of this store is an instance of an object in the document behind
  /// `entry`, and only a stored link names that object, as while its document is not loaded.
  bool HasWaitingInstances(KIVPointedDocument* entry) const;
  /// Makes all links into the document behind `from` name the same objects in the document behind
  /// `to`. Not undoable.
  void RedirectLinks(KIVPointedDocument* from, KIVPointedDocument* to);

  // Undo

  /// Whether writes in the document are recorded for undo: not at first. Switch it on when the
  /// start-up has ended, and never for the clipboard. This also attaches the copies in other
  /// documents whose elements the start-up has made.
  void SetRecording(bool isOn);
  /// Call this when the document has changed in a way that no undo takes back: a command that fails
  /// must then not make the document count as unchanged again.
  void NoteLastingChange();
  /// Call this for a document that uses the other one. The history of a document comprises the
  /// steps that were made in it, in all documents that use it, and in all that these use.
  void JoinHistory(KIVFeatureStore& other);
  void PartHistory(KIVFeatureStore& other);
  const std::vector<KIVFeatureStore*>& GetJoinedHistories() const;
  /// These three are KIVDocument::Undo, Redo and EmptyUndo, events included.
  HRESULT Undo();
  HRESULT Redo();
  void EmptyUndo();
  /// Whether there is anything to undo or redo.
  bool HasHistory() const;

  /// The document closes or unloads: drops the undo steps that wrote in it, calls RemoveExits on
  /// the containers and `remove(1)` on the features, and makes them null objects. Pointers from
  /// other documents at these features fall back to links. A second call does nothing.
  void Close();

  /// For the feature library.
  kiv_feature::Store& State() const { return *m_state; }
  KIVSpecTransaction& Transaction() { return m_transaction; }

 private:
  const std::unique_ptr<kiv_feature::Store> m_state;
  KIVSpecTransaction m_transaction{*this};
};
