#pragma once

// Internal to the document library.

#include <deque>
#include <functional>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/document/KIVDocId.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/file/KIVDocumentFile.h"
#include "platform/system/KIVSessionState.h"

KIV_DECLARE(KIVNotification)

/// Owns the documents of the session, and closes those that a link has loaded when no document
/// needs them any more.
class KIVDocumentTable {
 public:
  static KIVDocumentTable& Get() { return KIVSessionState<KIVDocumentTable>(); }
  ~KIVDocumentTable();
  void BeforeSessionEnds();

  /// An empty document that is not in session yet. Enter or Close must follow. Where possible, it
  /// is made in the memory of the closed document that had this identifier. So a file may be opened
  /// and closed, or asked for while it is missing, any number of times without more memory.
  KIVDocument& Make(const char* lateType, KIVDocId& id);
  /// Takes the document into the session: Find finds it from now on, and links to it and from it
  /// are bound.
  void Enter(KIVDocument& document);
  /// Gives the document another storage name: a full path whose file no other open document has, a
  /// bare name, or none.
  void Rename(KIVDocument& document, const KIVUnicodeString& name);

  const std::vector<KIVDocument*>& Documents() const { return m_open; }
  /// The open document with exactly this storage name; else the one whose path leads to the same
  /// file; else, with `anyCase`, one whose name differs in letter case only. Call this before a
  /// file is opened or replaced.
  KIVDocument* Find(const KIVUnicodeString& name, bool anyCase) const;

  /// Closes the document through its LifeCycleObject, even when that throws or does not close it.
  void CloseByForce(KIVDocument& document);
  /// Closes the document without asking its LifeCycleObject. For KIVDocument::RemoveBase.
  void Close(KIVDocument& document);
  /// Whether the user can close the document and give up its changes: not while a lock, or another
  /// document that stays open, keeps it.
  static bool MayClose(KIVDocument& document);
  /// Runs `closings`, which closes documents. Then closes the documents that only the closed ones
  /// had needed.
  void CloseTogether(const std::function<void()>& closings);

 private:
  class Document;

  void Index(KIVDocument& document);
  void Unindex(KIVDocument& document);
  void CloseOrphans();
  /// Gives closed documents that nobody holds one common state. That leaves some 70 bytes of each,
  /// and the identifier of those that got a path. The latest hundred keep theirs, since whoever has
  /// closed one may still be using it.
  void EmptyLongClosed();

  std::vector<KIVDocument_var> m_all;  // Closed ones too: callers may still hold their address.
  std::deque<std::weak_ptr<KIVDocumentState>> m_closed;  // With states of their own; latest last.
  KIVDocument_var m_nobody;                              // Has the common state.
  std::vector<KIVDocument*> m_open;
  std::unordered_map<KIVUnicodeString, std::vector<KIVDocument*>> m_byLowerCaseName;
  std::vector<KIVDocument*> m_abandoned;  // Documents at which a closed one pointed.
  bool m_isClosing = false;
};

/// Opens a document that a link needs, so that it leaves again with the last one that points at it.
/// Null after a failure, which goes on the session's list of errors, and is not the last error.
KIVDocument* KIVOpenForLink(const KIVUnicodeString& path, const KIVString& type,
                            KIVDocumentFile::ReadAhead* ahead = nullptr);

/// Sends an event of the session. What a subscriber throws goes on the session's list of errors,
/// and keeps nobody from opening or closing a document.
void KIVAnnounce(const char* event, KIVNotification* notification);
/// Sends START_OPEN and END_OPEN for documents that are open already. Call this when a save has
/// given them paths at which links of other documents expect them. The last error stays.
void KIVAnnounceArrival(const std::vector<KIVDocument_var>& documents);
