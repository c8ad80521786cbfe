/*
 * Keeps one document of the session behind a small object: names, flags, timestamps and the
 * compound container live in a KIVDocumentState, and the methods here read or change that state.
 * Renames and closes go through KIVDocumentTable, because it finds documents by name, and undo
 * goes through the feature store in the state. A new document needs Begin after its constructor,
 * since that gives it a state of its own. The state outlives the close, so IsNull can still be
 * asked afterwards, and calls that would change a leaving document mostly do nothing. The locks
 * and use counts at the end are kept in the same state.
 */
#include "platform/document/KIVDocument.h"

#include <unistd.h>

#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVDocumentLock.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/system/KIVTime.h"

using namespace kiv_document;
using Stage = KIVDocumentState::Stage;

/// Gives `result`. The message `key` tells why it is E_FAIL.
static HRESULT WithReason(HRESULT result, const char* key, const KIVDocument& document) {
  // Fail answers E_FAIL itself, so the code stays the same and only the last error is set. S_FALSE
  // (no step left) and E_OUTOFMEMORY pass through without this message.
  return result == E_FAIL ? Fail(key, document.displayName()) : result;
}

const char* const KIVDocument::BEFORE_UNDO_REDO = "KIVDocumentBeforeUndoRedo";
const char* const KIVDocument::UNDO_REDO = "KIVDocumentUndoRedo";

KIV_DEFINE_CLASS(KIVDocument, KIVBaseUnknown, KIVImplementation)

KIVDocument::KIVDocument(const char* type, std::shared_ptr<KIVDocumentState> state)
    : m_state(std::move(state)) {
  SetLateType(type);
}

void KIVDocument::Begin(const char* type) {
  // The state is built around a reference to this document, so it must not be handed on to another
  // live document.
  m_state = std::make_unique<KIVDocumentState>(*this, type);
  SetLateType(type);
}

KIVDocument::~KIVDocument() = default;

// Only the stage Closed makes a null object. The state is still there after the close, which is
// what lets this test run on an old pointer.
int KIVDocument::IsNull() const { return m_state->stage == Stage::Closed; }

// Names

KIVUnicodeString KIVDocument::StorageName() const { return m_state->id->Name(); }

void KIVDocument::SetStorageName(const KIVUnicodeString& name) {
  if (m_state->IsLeaving() || m_state->IsClipboard()) return;
  const bool isBare = KIVDocId::IsBareName(name);
  // A bare name such as "Part1.KIVPart" stays as it is; anything else becomes a full path, so that
  // the comparison and the table lookup below work on one form.
  const KIVUnicodeString newName = isBare ? name : KIVDocId::FullPath(name);
  KIVDocumentTable& table = KIVDocumentTable::Get();
  const bool isOther = newName != StorageName();
  // Bare names skip this test, because they are only proposals and two unsaved documents may
  // propose the same one. A taken full path leaves the name and all flags untouched.
  if (isOther && !isBare && table.Find(newName, false)) return;

  // Cleared before the test for an unchanged name: a user who confirms the proposed name has
  // chosen it, although nothing is renamed.
  m_state->isNameProposed = false;
  if (!isOther) return;
  table.Rename(*this, newName);
  if (SaveOperationAllowed()) {
    // No file has the new name yet. The document counts as changed, so that the next save makes
    // one, which links by this name will need.
    m_state->isSaved = false;
    // The plain 1 also replaces ByStartUp, so HasEdits becomes true and the rename counts as a
    // change that a close would lose.
    m_state->dirty = 1;
  }
}

void KIVDocument::ProposeStorageName(const KIVUnicodeString& name) {
  SetStorageName(name);
  // Must come after SetStorageName, which clears this flag.
  m_state->isNameProposed = true;
}

bool KIVDocument::IsStorageNameProposed() const {
  return m_state->isNameProposed || StorageName().IsEmpty();
}

KIVUnicodeString KIVDocument::displayName() const { return m_state->id->GetDisplayName(); }

KIVIDocId_var KIVDocument::GetDocId() const { return m_state->id; }

KIVIDocEnvironment* KIVDocument::GetDocEnvironment() const {
  return m_state->environment ? m_state->environment.Get()
                              : KIVDocEnvManager::GetEnvironment("File");
}

void KIVDocument::SetDocEnvironment(KIVIDocEnvironment* environment) {
  m_state->environment = environment;
}

// State

int KIVDocument::GetDirty() const { return m_state->dirty; }
// A closed document stays at 0, so late calls cannot make it look as if it needed a save.
void KIVDocument::SetDirty(int dirty) { m_state->dirty = IsNull() ? 0 : dirty; }
// 0 gives false, ByStartUp (2) gives false, and 1 gives true.
bool KIVDocument::HasEdits() const { return GetDirty() && GetDirty() != ByStartUp; }
int KIVDocument::IsSaved() const { return m_state->isSaved; }
void KIVDocument::SetSaveFlag(int saved) { m_state->isSaved = saved; }
int KIVDocument::IsReadOnly() const { return m_state->isReadOnly; }
void KIVDocument::SetReadOnly(int readOnly) {
  m_state->isReadOnly = readOnly;
  // Marks the value as set by a caller, in contrast to ComputeReadOnly, which takes it from the
  // file.
  m_state->isReadOnlyByFile = false;
}

int KIVDocument::ComputeReadOnly() {
  const KIVUnicodeString path = StorageName();
  // The file must exist before the write test counts: access with W_OK also fails for a missing
  // file, and the document would then become read-only for no reason. A document without a file of
  // its own is writable too.
  m_state->isReadOnly = IsSaved() && access(path.ConvertToChar(), F_OK) == 0 &&
                        access(path.ConvertToChar(), W_OK) != 0;
  m_state->isReadOnlyByFile = m_state->isReadOnly;
  return IsReadOnly();
}

int KIVDocument::SaveOperationAllowed() const {
  return m_state->type.HasFile() && !m_state->IsLeaving();
}

int KIVDocument::IsOpenElsewhere() const { return 0; }

int KIVDocument::IsReadyForSynchronize() const {
  return m_state->stage == Stage::Open && !m_state->isOpening && !IsReadOnly();
}

HRESULT KIVDocument::GetTimeStamp(KIVTime& time) const {
  // On failure `time` keeps the value that the caller gave it.
  if (IsNull()) return E_FAIL;
  time = KIVTime(m_state->modified);
  return S_OK;
}

void KIVDocument::SetModificationTimer(const KIVTime& time) {
  m_state->modified = time.GetTimeInSeconds();
}

// Containers

KIVBaseUnknown_var KIVDocument::GetRootContainer(const char* interfaceName) const {
  KIVContainer* const root = m_state->RootContainer();
  return root && root->Answers(interfaceName) ? root : nullptr;
}

KIVIContainer_var KIVDocument::GetCompoundContainer() const {
  // Made at the first request and then kept in the state, so later calls give the same container.
  // A leaving document gets no new one: the result is the existing container or null.
  if (!m_state->compound && !m_state->IsLeaving()) {
    m_state->compound = KIVNew<KIVContainer>(
        m_state->document, KIVContainer::Description{"KIVCompoundCont", "KIVCompoundCont", "",
                                                     m_state->uuid.MixedWith(0)});
  }
  return m_state->compound;
}

// Neighbours

KIVListPtrKIVDocument KIVDocument::IsPointedBy(int) const {
  KIVListPtrKIVDocument holders;
  for (const KIVPointedDocument* const entry : m_state->pointedBy) {
    const KIVDocumentState& holder = entry->Holder();
    // Skips entries without links, holder entries, and the clipboard, which is no neighbour for
    // the user. Several entries can have the same holder, hence the removal of duplicates.
    if (entry->LinkCount() > 0 && !entry->IsHolder() && !holder.IsClipboard()) {
      holders.Append(&holder.document);
    }
  }
  holders.RemoveDuplicates();
  return holders;
}

KIVListPtrKIVDocument KIVDocument::IsPointingAt() const {
  KIVListPtrKIVDocument targets;
  for (const KIVPointedDocument& entry : m_state->pointed) {
    // Target is null while the linked document is not open; such entries are left out here.
    if (entry.LinkCount() > 0 && entry.Target() && !entry.IsHolder())
      targets.Append(entry.Target());
  }
  targets.RemoveDuplicates();
  return targets;
}

KIVListPtrKIVDocument KIVDocument::GetListDocumentToSave() const { return IsPointingAt(); }

// Undo

void KIVDocument::AddDocForUndo(KIVDocument* other) {
  // A leaving document on either side is refused, so that its history is not joined to one that
  // lives on.
  if (!other || other == this || m_state->IsLeaving() || other->m_state->IsLeaving()) return;
  m_state->store.JoinHistory(other->m_state->store);
}

void KIVDocument::RemoveDocForUndo(KIVDocument* other) {
  // Has no test for leaving, unlike AddDocForUndo, so histories can still be parted while a
  // document is closing.
  if (other && other != this) m_state->store.PartHistory(other->m_state->store);
}

int KIVDocument::IsDocForUndo(KIVDocument* other) const {
  const std::vector<KIVFeatureStore*>& joined = m_state->store.GetJoinedHistories();
  // Compares addresses of stores; `other` is tested first because its state is read for the
  // comparison.
  return other && std::find(joined.begin(), joined.end(), &other->m_state->store) != joined.end();
}

KIVListPtrKIVDocument KIVDocument::GetDocsForUndo() const {
  KIVListPtrKIVDocument documents;
  for (const KIVFeatureStore* const store : m_state->store.GetJoinedHistories()) {
    documents.Append(store->GetDocument());
  }
  return documents;
}

void KIVDocument::AddTransactionsOnNewContainers(KIVIContainer*) {}

HRESULT KIVDocument::Undo() {
  // The leaving test comes first, so the store is not touched during a close; it ends in the same
  // message as an undo inside a transaction.
  return WithReason(m_state->IsLeaving() ? E_FAIL : m_state->store.Undo(), kNoUndoNow, *this);
}

HRESULT KIVDocument::Redo() {
  return WithReason(m_state->IsLeaving() ? E_FAIL : m_state->store.Redo(), kNoUndoNow, *this);
}

void KIVDocument::EmptyUndo() {
  if (!m_state->IsLeaving()) m_state->store.EmptyUndo();
}

// Removal and locks

HRESULT KIVDocument::IsRemovable() const {
  return WithReason(KIVDocumentTable::MayClose(m_state->document) ? S_OK : E_FAIL, kInUse, *this);
}

void KIVDocument::RemoveBase(int force) {
  // With `force`, IsRemovable is not asked at all, so no "in use" error is left behind.
  if (force || IsRemovable() == S_OK) KIVDocumentTable::Get().Close(*this);
}

namespace {

// The holder is only a tag to find the lock again. The same holder may lock several times, and
// each lock needs its own release.
HRESULT Lock(KIVDocument* document, const KIVDocument* holder) {
  if (!document || document->IsNull()) return E_FAIL;
  document->State().locks.push_back(holder);
  return S_OK;
}

/// Releases the latest lock of this holder. When it has none, the latest lock of another one is
/// released: a program that has to unload a document may release any lock.
void Unlock(KIVDocument* document, const KIVDocument* holder) {
  if (!document || document->State().locks.empty()) return;
  std::vector<const KIVDocument*>& locks = document->State().locks;
  const auto latest = std::find(locks.rbegin(), locks.rend(), holder);
  // base() of a reverse iterator points one past its element, hence the -1. With locks A, B, A, C,
  // holder A removes the third entry, and holder D, which has none, removes C at the end.
  locks.erase(latest == locks.rend() ? locks.end() - 1 : latest.base() - 1);
}

}  // namespace

// Locks taken by a program carry a null holder, which tells them from the locks that a document
// holds.
HRESULT KIVLockDocument(KIVDocument* document) { return Lock(document, nullptr); }

void KIVUnLockDocument(KIVDocument* document) { Unlock(document, nullptr); }

KIVDocumentLock::KIVDocumentLock(KIVDocument* document, KIVDocument* holder) : m_holder(holder) {
  // Set only when the lock was taken. Otherwise the destructor would call Unlock for a lock that
  // does not exist and release one of another holder.
  if (SUCCEEDED(Lock(document, holder))) m_locked = document;
}

KIVDocumentLock::~KIVDocumentLock() { Unlock(m_locked, m_holder); }

KIVDocumentInUse::KIVDocumentInUse(KIVDocument* document) : m_document(document) {
  // A counter rather than a flag, so nested uses of one document add up, and the document stays in
  // use until the last of them ends.
  if (m_document) ++m_document->State().keeps;
}

KIVDocumentInUse::~KIVDocumentInUse() {
  if (m_document) --m_document->State().keeps;
}
