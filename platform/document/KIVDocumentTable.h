#pragma once

// Internal to the document library.

#include <functional>
#include <unordered_map>
#include <vector>

#include "platform/document/KIVDocument.h"
#include "platform/document/file/KIVDocumentFile.h"
#include "platform/system/KIVSessionState.h"

/// Owns the documents of the session, and decides when one that was loaded for a link goes again.
class KIVDocumentTable {
 public:
  static KIVDocumentTable& Get() { return KIVSessionState<KIVDocumentTable>(); }
  ~KIVDocumentTable();
  void BeforeSessionEnds();

  /// An empty document that is not in session yet. Enter or Close must follow.
  KIVDocument& Make(const char* lateType);
  /// The same for a document that a link loads. Where it can, it takes the memory of a closed one
  /// that a link had loaded from that path, so that parts may come and go without end.
  KIVDocument& MakeForLink(const char* lateType, const KIVUnicodeString& path);
  /// From now on it is found by its name, and links to it and from it are bound.
  void Enter(KIVDocument& document);
  /// `name` is a full path whose file no other open document has, a bare name, or empty.
  void Rename(KIVDocument& document, const KIVUnicodeString& name);

  const std::vector<KIVDocument*>& Documents() const { return m_open; }
  /// By the exact storage name, else by another path that leads to the same file, else, when
  /// `anyCase` is set, by another spelling. To be asked before a file is opened or replaced.
  KIVDocument* Find(const KIVUnicodeString& name, bool anyCase) const;

  /// Closes it through its LifeCycleObject, whatever that does or throws.
  void CloseByForce(KIVDocument& document);
  /// The closing itself, for KIVDocument::RemoveBase.
  void Close(KIVDocument& document);
  /// Whether the user can close the document and give up its changes: not while a lock, or another
  /// document that stays open, keeps it.
  static bool MayClose(KIVDocument& document);
  /// Runs `closings`; afterwards the documents go that were kept for the closed ones alone.
  void CloseTogether(const std::function<void()>& closings);

 private:
  class Document;

  void Index(KIVDocument& document);
  void Unindex(KIVDocument& document);
  void CloseOrphans();

  std::vector<KIVDocument_var> m_all;  // Closed ones too: callers may still hold their address.
  std::unordered_map<KIVUnicodeString, std::vector<std::size_t>> m_linkedByPath;  // In m_all.
  std::vector<KIVDocument*> m_open;
  std::unordered_map<KIVUnicodeString, std::vector<KIVDocument*>> m_byLowerCaseName;
  std::vector<KIVDocument*> m_abandoned;  // Documents at which a closed one pointed.
  bool m_isClosing = false;
};

/// Opens a document that a link needs, so that it leaves again with the last one that points at it.
/// Null after a failure, which is listed in the session and leaves no last error.
KIVDocument* KIVOpenForLink(const KIVUnicodeString& path, const KIVString& type,
                            KIVDocumentFile::ReadAhead* ahead = nullptr);

/// Tells the session of open documents as if an open had just brought them. Call this when a
/// document gets the path at which links have waited for it. The last error stays.
void KIVAnnounceArrival(const std::vector<KIVDocument_var>& documents);
