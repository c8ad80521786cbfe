#include "platform/document/KIVDocumentTable.h"

#include <new>
#include <unordered_set>

#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVNoLoadScope.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/LifeCycleObject.h"

namespace {

using Stage = KIVDocumentState::Stage;

KIVUnicodeString LowerCase(KIVUnicodeString name) {
  name.ToLower();
  return name;
}

/// Whether only links and locks keep the document in session.
bool HangsOnOthers(const KIVDocument& document) {
  const KIVDocumentState& state = document.State();
  return state.stage == Stage::Open && !state.isWanted && !document.HasEdits() && state.keeps == 0;
}

/// Whether `entry`, by which one document names another, keeps that other one in session. An entry
/// without links does so too, since an undo may bring links back. But when the user is `closing`
/// the other document, an entry without links keeps it only while the undo history of the first one
/// has a lock on it.
bool Keeps(const KIVPointedDocument& entry, const KIVDocument* closing) {
  if (entry.LinkCount() > 0 || entry.Target() != closing) return true;
  return std::ranges::count(closing->State().locks, &entry.Holder().document) > 0;
}

/// Calls `visit` for the documents in `pending`. For each one that it accepts, the documents that
/// this one keeps in session are visited, too.
template <class Visit>
void WalkLinks(std::vector<KIVDocument*> pending, const KIVDocument* closing, Visit visit) {
  for (std::size_t i = 0; i < pending.size(); ++i) {
    if (!visit(*pending[i])) continue;
    for (const KIVPointedDocument& entry : pending[i]->State().pointed) {
      if (entry.Target() && Keeps(entry, closing)) pending.push_back(entry.Target());
    }
  }
}

/// The documents that can be closed: `abandoned`, and those that these point at, directly or not,
/// unless something else keeps them in session. They come in the order in which the links lead to
/// them. Documents that point at each other in a ring do not keep each other, nor do those whose
/// undo needs each other. `closing` is null, or the document that the user closes: its unsaved
/// changes do not keep it.
std::vector<KIVDocument*> FindOrphans(std::vector<KIVDocument*> abandoned,
                                      const KIVDocument* closing = nullptr) {
  std::vector<KIVDocument*> orphans;
  std::unordered_set<const KIVDocument*> suspects;
  WalkLinks(std::move(abandoned), closing, [&](KIVDocument& document) {
    const bool mayLeave = &document == closing || HangsOnOthers(document);
    if (!mayLeave || !suspects.insert(&document).second) return false;
    orphans.push_back(&document);
    return true;
  });

  const auto stays = [&](const KIVDocument* document) { return !suspects.contains(document); };
  const auto isKeeper = [&](const KIVPointedDocument* entry) {
    const KIVDocumentState& holder = entry->Holder();
    return Keeps(*entry, closing) && stays(&holder.document) && !holder.IsClipboard();
  };
  std::vector<KIVDocument*> kept;
  for (KIVDocument* const document : orphans) {
    const KIVDocumentState& state = document->State();
    if (std::ranges::any_of(state.locks, stays) || std::ranges::any_of(state.pointedBy, isKeeper)) {
      kept.push_back(document);
    }
  }
  WalkLinks(std::move(kept), closing,
            [&](KIVDocument& document) { return suspects.erase(&document) > 0; });

  std::erase_if(orphans, [&](const KIVDocument* document) { return !suspects.contains(document); });
  return orphans;
}

void EndContainers(KIVDocumentState& state) {
  state.hasRoot = false;
  if (state.compound) state.containers.push_back(std::move(state.compound));
  for (const KIVContainer_var& container : std::exchange(state.containers, {})) container->Detach();
}

/// Whether the document is closed, and nobody but this table holds a handle or a lock.
bool IsForgotten(const KIVDocument& document) {
  return document.IsNull() && document.GetReferenceCount() == 1 && document.State().locks.empty();
}

}  // namespace

/// A document that can end without giving its memory back.
class KIVDocumentTable::Document final : public KIVDocument {
 public:
  using KIVDocument::KIVDocument;

  /// Ends a closed document to which only the table has a reference. Makes a null object at the
  /// same address, which takes over that reference and shares the state of `nobody`.
  static void Empty(KIVDocument& document, const KIVDocument& nobody) {
    Document* const room = static_cast<Document*>(&document);
    const char* const type = document.IsA();
    room->m_keepsRoom = true;
    room->Release();
    ::new (room) Document(type, nobody.m_state);
  }

  using KIVSlabAllocated::operator delete;  // For a constructor that throws.
  static void operator delete(Document* document, std::destroying_delete_t) {
    const bool keepsRoom = document->m_keepsRoom;
    document->~Document();
    if (!keepsRoom) KIVSlabAllocated::operator delete(document, sizeof(Document));
  }

 private:
  bool m_keepsRoom = false;
};

KIVDocumentTable::~KIVDocumentTable() { BeforeSessionEnds(); }

void KIVDocumentTable::BeforeSessionEnds() {
  CloseTogether([this] {
    for (std::size_t i = 0; i < m_all.size(); ++i) CloseByForce(*m_all[i]);
  });
}

KIVDocument& KIVDocumentTable::Make(const char* lateType, KIVDocId& id) {
  if (!m_nobody) {
    m_nobody = KIVDocument_var::Adopt(new Document("KIVProduct", nullptr));
    m_nobody->Begin("KIVProduct");
    m_nobody->State().id = &KIVDocId::MakeUnnamed("KIVProduct");
    Close(*m_nobody);
    m_closed.clear();  // This one keeps its state.
  }
  KIVDocument*& latest = id.Latest();
  // While documents are being closed, lists may still hold plain pointers to a closed one. So its
  // memory is not used again then.
  if (!m_isClosing) EmptyLongClosed();
  if (!m_isClosing && latest && IsForgotten(*latest)) {
    Document::Empty(*latest, *m_nobody);
  } else {
    latest = m_all.emplace_back(KIVDocument_var::Adopt(new Document(lateType, m_nobody->m_state)));
  }
  latest->Begin(lateType);
  latest->State().id = &id;
  return *latest;
}

void KIVDocumentTable::EmptyLongClosed() {
  constexpr std::size_t kLatest = 100;
  // Two for each document that is made, so that those which somebody holds cost little.
  for (int looks = 2; looks > 0 && m_closed.size() > kLatest; --looks) {
    const std::weak_ptr<KIVDocumentState> oldest = std::move(m_closed.front());
    m_closed.pop_front();
    if (oldest.expired()) continue;
    KIVDocument& document = oldest.lock()->document;
    if (!IsForgotten(document)) {
      m_closed.push_back(oldest);
      continue;
    }
    const KIVDocId_var id = document.State().id;
    Document::Empty(document, *m_nobody);
    KIVDocId::EndUnnamed(id);
  }
}

void KIVDocumentTable::Enter(KIVDocument& document) {
  KIVDocumentState& state = document.State();
  state.stage = Stage::StartingUp;
  state.id->SetDocument(&document);
  if (state.IsClipboard()) return;

  m_open.push_back(&document);
  Index(document);
  state.store.BindLinks();
  KIVPointedDocument::BindAllTo(document);
}

void KIVDocumentTable::Rename(KIVDocument& document, const KIVUnicodeString& name) {
  Unindex(document);
  document.State().id->Rename(name);
  Index(document);
  document.State().store.NoteLastingChange();
  for (KIVDocument* const holder : document.IsPointedBy()) {
    // Documents that point here must be saved again, for their files name the old path.
    if (!holder->State().IsTakenBack()) holder->SetDirty(1);
    holder->State().store.NoteLastingChange();
  }
  KIVPointedDocument::BindAllTo(document);
}

void KIVDocumentTable::Index(KIVDocument& document) {
  const KIVUnicodeString name = document.StorageName();
  if (name.IsEmpty()) return;
  m_byLowerCaseName[LowerCase(name)].push_back(&document);
  document.State().behind = KIVDocId::FileBehind(name);
  if (document.State().behind != name) {
    m_byLowerCaseName[LowerCase(document.State().behind)].push_back(&document);
  }
}

void KIVDocumentTable::Unindex(KIVDocument& document) {
  for (const KIVUnicodeString& name : {document.StorageName(), document.State().behind}) {
    const auto namesakes = m_byLowerCaseName.find(LowerCase(name));
    if (namesakes == m_byLowerCaseName.end()) continue;
    std::erase(namesakes->second, &document);
    if (namesakes->second.empty()) m_byLowerCaseName.erase(namesakes);
  }
}

KIVDocument* KIVDocumentTable::Find(const KIVUnicodeString& name, bool anyCase) const {
  const auto namesakes = m_byLowerCaseName.find(LowerCase(name));
  if (namesakes != m_byLowerCaseName.end()) {
    for (KIVDocument* const document : namesakes->second) {
      if (document->StorageName() == name) return document;
    }
    for (KIVDocument* const document : namesakes->second) {
      if (document->State().behind == name) return document;
    }
  }
  if (const KIVUnicodeString file = KIVDocId::FileBehind(name); file != name) {
    if (KIVDocument* const document = Find(file, false)) return document;
  }
  return anyCase && namesakes != m_byLowerCaseName.end() ? namesakes->second.front() : nullptr;
}

void KIVDocumentTable::CloseByForce(KIVDocument& document) {
  if (document.State().IsLeaving()) return;
  CloseTogether([&] {
    const KIVLastErrorScope reason;  // it may be why the caller closes the document
    if (document.State().stage != Stage::Reading) {
      (void)kiv_document::Guarded([&] { LifeCycleObject_var(&document)->remove(1); });
    }
    Close(document);
  });
}

void KIVDocumentTable::Close(KIVDocument& document) {
  KIVDocumentState& state = document.State();
  if (state.IsLeaving()) return;
  CloseTogether([&] {
    const KIVNoLoadScope noLoad;
    state.stage = Stage::Closing;
    // A document is never left half closed, whatever the extensions of its features throw.
    (void)kiv_document::Guarded([&] { state.store.Close(); });

    for (const KIVPointedDocument& entry : state.pointed) {
      if (!entry.Target() || state.IsClipboard()) continue;
      if (state.isSaved)
        entry.Target()->State().usedIn = KIVDocId::FolderOf(document.StorageName());
      m_abandoned.push_back(entry.Target());
    }
    state.pointed.Withdraw();
    KIVPointedDocument::UnbindAllFrom(document);
    Unindex(document);
    std::erase(m_open, &document);
    if (state.id->Document() == &document) state.id->SetDocument(nullptr);
    state.file.Forget();
    state.dirty = 0;
    state.stage = Stage::Closed;
    m_closed.push_back(document.m_state);

    state.rootProduct = nullptr;
    EndContainers(state);
    for (const KIVBaseUnknown_var& part : {std::move(state.drawableRoot), {&document}}) {
      if (part) (void)part->ChangeComponentState(KIVComponentLive, KIVComponentGone, nullptr);
    }
  });
}

bool KIVDocumentTable::MayClose(KIVDocument& document) {
  return !FindOrphans({&document}, &document).empty();
}

void KIVDocumentTable::CloseTogether(const std::function<void()>& closings) {
  if (m_isClosing) return closings();
  const KIVMemoryReserve reserve;
  const KIVScopedValue closing(m_isClosing, true);
  closings();
  CloseOrphans();
}

void KIVDocumentTable::CloseOrphans() {
  // Closing one may free the lock that an undo record held on another, hence the loop.
  while (!m_abandoned.empty()) {
    for (KIVDocument* const orphan : FindOrphans(std::exchange(m_abandoned, {}))) {
      CloseByForce(*orphan);
    }
  }
}
