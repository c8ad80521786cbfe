#pragma once

// Internal to the document library.

#include <deque>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/document/KIVBindParameters.h"
#include "platform/document/KIVDocumentName.h"

KIV_DECLARE(KIVDocId)
KIV_DECLARE(KIVDocument)
struct KIVDocumentState;
class KIVFilesAhead;

/// A document as the links of one other document, the holder, name it. It is *bound* while that
/// document is in session, and then names it as it is called now. Otherwise it *waits*: when a
/// document with its path and UUID comes into the session, BindAllTo binds it.
class KIVPointedDocument {
 public:
  KIVPointedDocument(KIVDocumentState& holder, KIVDocumentName name);
  KIVPointedDocument(const KIVPointedDocument&) = delete;
  KIVPointedDocument& operator=(const KIVPointedDocument&) = delete;

  KIVDocumentState& Holder() const { return m_holder; }
  /// The open document; null while the entry waits.
  KIVDocument* Target() const { return m_target; }
  /// Whether the entry names the holder itself, for links within that document.
  bool IsHolder() const;
  /// The name of the document now. While a save moves the document, already with the new path.
  KIVDocumentName Name() const;
  /// The path at which the holder's file expects the document, when the document is missing there
  /// and another file is used: the user has moved or copied the holder's folder without it. The
  /// next save names the same path again, so a file that is put there later serves, until the user
  /// gives the document another file. Else empty.
  KIVUnicodeString MissingAt() const;
  KIVDocId& Id() const;

  int LinkCount() const { return m_links; }
  void CountLinks(int change) { m_links += change; }

  /// The document, loaded as far as the flavor allows, or null. After a failed try and after an
  /// unload, DEFAULT_PRIORITY loads nothing until ForgetFailure.
  KIVDocument* Follow(KIVFlavorParam flavor);
  /// Whether the document is in session, or its file can be found. Loads nothing.
  bool CanFollow();
  void ForgetFailure();

  /// Call this when the document has come into the session or got a new name: binds each
  /// KIVPointedDocument that has waited for it.
  static void BindAllTo(KIVDocument& document);
  /// Call this when the document leaves the session: each KIVPointedDocument that is bound to it
  /// waits again.
  static void UnbindAllFrom(KIVDocument& document);

 private:
  friend class KIVPointedDocuments;
  enum class Search : unsigned char { NotTried, Found, Missing };

  void Bind(KIVDocument& target);
  void MoveTo(const KIVUnicodeString& path);
  void Wait();
  void Withdraw();
  bool MayLoad(KIVFlavorParam flavor) const;
  /// Looks for the document. Tells the user when that needs the search order or finds nothing.
  bool Locate(KIVDocumentFile::ReadAhead* ahead = nullptr);
  /// Whether the link leads to this document now. Tells the user when it does by the search order.
  bool Accepts(KIVDocument& document) const;
  /// Where the document was found. Before a search: where it nearly always is, but its folder may
  /// still have to be resolved.
  const KIVUnicodeString& LikelyPlace() const {
    return m_nearPath.IsEmpty() || m_search == Search::Found ? m_name.path : m_nearPath;
  }

  KIVDocumentState& m_holder;
  KIVDocument* m_target = nullptr;
  KIVDocumentName m_name;       // While bound, as it was when it was bound.
  KIVUnicodeString m_nearPath;  // See MissingAt.
  int m_links = 0;
  Search m_search = Search::NotTried;
  /// The document was not found or could not be opened, or the user has unloaded it. Means nothing
  /// while the document is in session.
  bool m_isGivenUp = false;
};

/// The documents that one document names, in the order of their first link. Entries stay, and keep
/// their address, as long as the holder does.
class KIVPointedDocuments {
 public:
  explicit KIVPointedDocuments(KIVDocumentState& holder) : m_holder(holder) {}

  /// The entry for that document. Both functions make it when it is missing.
  KIVPointedDocument& For(KIVDocument& target);
  KIVPointedDocument& For(const KIVDocumentName& name);
  /// A new entry, read from the holder's file. `near` is the path from the folder of that file, or
  /// empty. When it leads to another place than the full path in `name`, because a folder has
  /// moved, the document is looked for at once. An empty path names the holder.
  KIVPointedDocument& AddStored(KIVDocumentName name, const KIVUnicodeString& near);

  /// Has further threads read the files that are likely to be wanted after that of `first`. Only
  /// within a KIVReadAheadScope, and once in each.
  void ReadAheadAfter(const KIVPointedDocument& first, KIVFlavorParam flavor);
  /// Speeds up KIVPointedDocument::CanFollow, which looks for files without loading them: several
  /// threads read the headers of all files that it may ask for. Only the first call does anything.
  void LookAhead();

  /// Call this when the document that holds the links closes. From then on, none of its links leads
  /// to an open document or waits for one.
  void Withdraw();

  auto begin() { return m_entries.begin(); }
  auto end() { return m_entries.end(); }

 private:
  friend class KIVPointedDocument;

  KIVDocumentState& m_holder;
  std::deque<KIVPointedDocument> m_entries;
  std::weak_ptr<KIVFilesAhead> m_readAheadBy;
  bool m_hasLookedAhead = false;
  std::unordered_map<const KIVDocument*, KIVPointedDocument*> m_bound;
  std::unordered_multimap<KIVUnicodeString, KIVPointedDocument*> m_waiting;  // By path.
};
