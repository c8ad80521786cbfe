#include "platform/document/KIVPointedDocuments.h"

#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVReadAheadScope.h"
#include "platform/document/KIVSession.h"
#include "platform/document/KIVStoredLinks.h"
#include "platform/document/file/KIVFilesAhead.h"
#include "platform/feature/KIVSpecBinding.h"
#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVThread.h"

namespace {

/// Each KIVPointedDocument, of all open documents, that waits for its document; by the file name of
/// that, since it may lie in another folder than the link says, but not under another name.
struct WaitingEntries {
  std::unordered_map<KIVUnicodeString, std::vector<KIVPointedDocument*>> byFile;
  int toAssemblies = 0;  ///< See KIVAnyLinkToAssemblyWaits.
};

auto& WaitingByFile() { return KIVSessionState<WaitingEntries>().byFile; }

void CountWaiting(const KIVDocumentName& name, int change) {
  if (name.type != "KIVPart") KIVSessionState<WaitingEntries>().toAssemblies += change;
}

/// Whether the user has moved or copied `folder`, in which an assembly lies, without a document
/// outside it, such as one of a library. The file names that document by `path`, its full path, and
/// by `near`, the path from the assembly's folder. `folder` still lies below the folder that it
/// shared with the document, but `near` now leads from it to a folder that does not exist.
///
/// An assembly in "/plant/line" uses "/plant/library/Bolt.KIVPart", so `near` is
/// "../library/Bolt.KIVPart". The user copies the line to "/plant/trials/line". There is no
/// "/plant/trials/library", so the copy goes on using the library of the plant.
bool HasLeftBehind(const std::filesystem::path& folder, const std::filesystem::path& near,
                   const std::filesystem::path& path) {
  if (near.empty() || *near.begin() != "..") return false;
  std::filesystem::path shared = path;
  for (const std::filesystem::path& step : near) {
    if (step != "..") shared = shared.parent_path();
  }
  const auto isBelow = [&](const std::filesystem::path& above) {
    return std::mismatch(above.begin(), above.end(), folder.begin(), folder.end()).first ==
           above.end();
  };
  // A folder around the assembly exists in any case. There only the file tells whether it came
  // along.
  const std::filesystem::path file = (folder / near).lexically_normal();
  const std::filesystem::path place = file.parent_path();
  std::error_code isNone;
  return isBelow(shared) && !std::filesystem::exists(isBelow(place) ? file : place, isNone);
}

/// Where a document lies that a file in `folder` names. When it was missing beside that file, its
/// path is stored as the former folder of the file, "/./" and the way from there. That way still
/// holds when both have moved, or were copied, together.
KIVUnicodeString FullPathNow(const KIVDocumentName& stored, const std::filesystem::path& folder) {
  const std::string path = KIVToPath(stored.path);
  const std::size_t way = path.find("/./");
  if (way == path.npos) return stored.path;
  const KIVUnicodeString full = KIVFromPath(std::filesystem::path(path).lexically_normal());
  const KIVUnicodeString found =
      stored.FindAmong({KIVFromPath((folder / path.substr(way + 3)).lexically_normal()), full});
  return found.IsEmpty() ? full : found;
}

/// Notes where the open under way has found each document. Many assemblies share their parts, and a
/// search on a network disk is slow.
class PlacesOfOpen : public virtual KIVBaseUnknown {
 public:
  PlacesOfOpen() {
    AddCallback(this, KIVSession::GetPtrSession(), KIVSession::START_OPEN,
                [this](auto...) { m_byName.clear(); });
  }

  /// Does what KIVDocumentName::Find does.
  KIVDocumentName::Place Find(const KIVDocumentName& name, const KIVUnicodeString& nearPath,
                              KIVDocumentFile::ReadAhead* ahead = nullptr) {
    if (FAILED(KIVIsOpenStarted())) return name.Find(nearPath, ahead);
    const KIVUnicodeString key = nearPath + "\n" + name.path + "\n" + name.uuid.ToString().c_str();
    const auto known = m_byName.find(key);
    // Who is going to open the file reads it now, and learns whether it is still the right one.
    const bool holds = known != m_byName.end() &&
                       (!ahead || !name.FindAmong({known->second.path}, ahead).IsEmpty());
    if (holds) return known->second;
    const KIVDocumentName::Place found = name.Find(nearPath, ahead);
    // A missing document is looked for again at the next link: it may have come meanwhile, as from
    // a vault.
    if (!found.path.IsEmpty()) m_byName[key] = found;
    return found;
  }

 private:
  std::unordered_map<KIVUnicodeString, KIVDocumentName::Place> m_byName;
};

/// KIVDocId::FullPath of many files that lie in few folders, each of which is resolved once.
class FullPaths {
 public:
  KIVUnicodeString Of(const KIVUnicodeString& path) {
    KIVUnicodeString& folder = m_folders[KIVDocId::FolderOf(path)];
    if (folder.IsEmpty()) folder = KIVDocId::FolderOf(KIVDocId::FullPath(path));
    return KIVMakePath(folder, KIVDocId::FileOf(path));
  }

 private:
  std::unordered_map<KIVUnicodeString, KIVUnicodeString> m_folders;  // As named, and resolved.
};

}  // namespace

KIVPointedDocument::KIVPointedDocument(KIVDocumentState& holder, KIVDocumentName name)
    : m_holder(holder), m_name(std::move(name)) {}

bool KIVPointedDocument::IsHolder() const { return m_target == &m_holder.document; }

KIVDocumentName KIVPointedDocument::Name() const {
  if (!m_target) return m_name;
  KIVDocumentName name = KIVDocumentName::Of(*m_target);
  if (!m_target->State().savingAs.IsEmpty()) name.path = m_target->State().savingAs;
  return name;
}

KIVUnicodeString KIVPointedDocument::MissingAt() const {
  return Name().path == m_name.path ? m_nearPath : "";
}

KIVDocId& KIVPointedDocument::Id() const {
  return m_target ? *m_target->State().id : KIVDocId::ForName(LikelyPlace(), m_name.type);
}

// Bound, or waiting

/// Gives the entry another full path. The path from the holder's folder, which the file names
/// beside the full path, led to the former one, and is dropped.
void KIVPointedDocument::MoveTo(const KIVUnicodeString& path) {
  if (path != m_name.path) m_nearPath = "";
  m_name.path = path;
}

void KIVPointedDocument::Bind(KIVDocument& target) {
  m_target = &target;
  MoveTo(target.StorageName());
  if (!m_nearPath.IsEmpty()) kiv_document::ReportElsewhere(m_nearPath, m_name.path);
  target.State().pointedBy.push_back(this);
  m_holder.pointed.m_bound.emplace(&target, this);
}

void KIVPointedDocument::Wait() {
  m_holder.pointed.m_waiting.emplace(m_name.path, this);
  WaitingByFile()[KIVDocId::FileOf(m_name.path)].push_back(this);
  CountWaiting(m_name, 1);
}

void KIVPointedDocument::Withdraw() {
  KIVPointedDocuments& siblings = m_holder.pointed;
  if (m_target) {
    std::erase(m_target->State().pointedBy, this);
    siblings.m_bound.erase(std::exchange(m_target, nullptr));
    return;
  }
  const auto [first, last] = siblings.m_waiting.equal_range(m_name.path);
  const auto own = std::find_if(first, last, [&](const auto& row) { return row.second == this; });
  if (own == last) return;
  siblings.m_waiting.erase(own);
  CountWaiting(m_name, -1);
  const auto namesakes = WaitingByFile().find(KIVDocId::FileOf(m_name.path));
  if (namesakes == WaitingByFile().end()) return;
  std::erase(namesakes->second, this);
  if (namesakes->second.empty()) WaitingByFile().erase(namesakes);
}

bool KIVPointedDocument::Accepts(KIVDocument& document) const {
  if (!m_name.Fits(document.State().uuid)) return false;
  const KIVUnicodeString path = document.StorageName();
  // A document that lies at another path than the link names is the right one only if the link,
  // when it is followed, would find it there.
  if (path == m_name.path) return true;
  const KIVDocumentName::Place found = KIVSessionState<PlacesOfOpen>().Find(m_name, m_nearPath);
  if (found.path != path) return false;
  m_name.Tell(found, m_nearPath);
  return true;
}

bool KIVAnyLinkWaits() { return !WaitingByFile().empty(); }

bool KIVAnyLinkToAssemblyWaits() { return KIVSessionState<WaitingEntries>().toAssemblies > 0; }

KIVListPtrKIVDocument KIVListWaitingFor(const KIVUnicodeString& path) {
  KIVListPtrKIVDocument holders;
  const auto namesakes = WaitingByFile().find(KIVDocId::FileOf(path));
  if (namesakes == WaitingByFile().end()) return holders;
  for (KIVPointedDocument* const entry : namesakes->second) {
    const bool waits =
        entry->Name().path == path && entry->Holder().store.HasWaitingInstances(entry);
    if (waits) holders.Append(&entry->Holder().document);
  }
  return holders;
}

void KIVPointedDocument::BindAllTo(KIVDocument& document) {
  const auto namesakes = WaitingByFile().find(KIVDocId::FileOf(document.StorageName()));
  if (namesakes == WaitingByFile().end()) return;
  std::vector<KIVPointedDocument*> accepting;
  std::erase_if(namesakes->second, [&](KIVPointedDocument* entry) {
    if (!entry->Accepts(document)) return false;
    accepting.push_back(entry);
    return true;
  });
  for (KIVPointedDocument* const entry : accepting) {
    entry->Withdraw();
    entry->Bind(document);
  }
  for (KIVPointedDocument* const entry : accepting) entry->m_holder.store.BindLinks(entry);
}

void KIVPointedDocument::UnbindAllFrom(KIVDocument& document) {
  for (KIVPointedDocument* const entry : std::exchange(document.State().pointedBy, {})) {
    KIVDocumentName name = KIVDocumentName::Of(document);
    name.path = document.GetDocId()->GetIdentifier();
    entry->MoveTo(name.path);
    entry->m_name = std::move(name);
    entry->Withdraw();
    entry->Wait();
    // A document that could not be opened still counts as missing, and is not searched again.
    if (!document.State().isOpening) entry->m_search = Search::NotTried;
    // When the user unloads a document, the next read of a link must not load it again. Only
    // links of the clipboard still may, and those to a part that the cache goes on showing: once
    // the cache is off, that part has to be loaded to be seen.
    const bool isShownByCache = entry->m_name.type == "KIVPart" && KIVPrdNewVisuMode();
    if (!document.State().isOnlyRead) {
      entry->m_isGivenUp = !entry->m_holder.IsClipboard() && !isShownByCache;
    }
  }
}

// Following

bool KIVPointedDocument::Locate(KIVDocumentFile::ReadAhead* ahead) {
  const KIVDocumentName::Place found =
      KIVSessionState<PlacesOfOpen>().Find(m_name, m_nearPath, ahead);
  m_name.Tell(found, m_nearPath);
  m_search = found.path.IsEmpty() ? Search::Missing : Search::Found;
  if (found.path.IsEmpty()) return false;

  Withdraw();
  MoveTo(found.path);
  if (KIVDocument* const open = m_name.InSession()) {
    Bind(*open);
    if (m_holder.stage != KIVDocumentState::Stage::Reading) m_holder.store.BindLinks(this);
  } else {
    Wait();
  }
  return true;
}

bool KIVPointedDocument::MayLoad(KIVFlavorParam flavor) const {
  return (!m_isGivenUp || flavor != DEFAULT_PRIORITY) && m_name.MayLoad(flavor);
}

KIVDocument* KIVPointedDocument::Follow(KIVFlavorParam flavor) {
  if (flavor == DONT_BIND || flavor == DONT_SOLVE) return nullptr;
  if (m_target) return m_target;
  if (m_holder.IsLeaving() || !MayLoad(flavor)) return nullptr;
  // In a chain of links, each document is opened while the one before is being opened. So a long
  // chain may use up the stack.
  if (KIVIsStackShort()) {
    kiv_document::ReportTooDeep(m_name.path);
    m_isGivenUp = true;
    return nullptr;
  }

  m_holder.pointed.ReadAheadAfter(*this, flavor);
  // To open the other document may close the one that holds this link. The handle keeps that in
  // memory, and this object with it.
  const KIVDocument_var holder(&m_holder.document);
  KIVDocumentFile::ReadAhead ahead;
  if (Locate(&ahead) && !m_target) {
    KIVOpenForLink(KIVUnicodeString(m_name.path), KIVString(m_name.type), &ahead);
  }
  if (!m_target) m_isGivenUp = true;
  return m_target;
}

bool KIVPointedDocument::CanFollow() {
  if (!m_target && m_search == Search::NotTried && !m_holder.IsLeaving()) {
    if (!MayLoad(DEFAULT_PRIORITY)) m_holder.pointed.LookAhead();
    Locate();
  }
  return m_target || m_search == Search::Found;
}

void KIVPointedDocument::ForgetFailure() {
  m_search = Search::NotTried;
  m_isGivenUp = false;
}

// The entries of one holder

KIVPointedDocument& KIVPointedDocuments::For(KIVDocument& target) {
  if (const auto bound = m_bound.find(&target); bound != m_bound.end()) return *bound->second;
  KIVPointedDocument& entry = m_entries.emplace_back(m_holder, KIVDocumentName::Of(target));
  if (!m_holder.document.IsNull()) target.IsNull() ? entry.Wait() : entry.Bind(target);
  return entry;
}

KIVPointedDocument& KIVPointedDocuments::For(const KIVDocumentName& name) {
  if (KIVDocument* const open = name.InSession()) return For(*open);
  const auto [first, last] = m_waiting.equal_range(name.path);
  for (auto row = first; row != last; ++row) {
    if (name.uuid.IsNil() || name.uuid == row->second->m_name.uuid) return *row->second;
  }
  KIVPointedDocument& entry = m_entries.emplace_back(m_holder, name);
  if (!m_holder.document.IsNull()) entry.Wait();
  return entry;
}

KIVPointedDocument& KIVPointedDocuments::AddStored(KIVDocumentName name,
                                                   const KIVUnicodeString& near) {
  if (name.path.IsEmpty()) return For(m_holder.document);
  const std::filesystem::path folder = KIVToPath(m_holder.readFrom).parent_path();
  name.path = FullPathNow(name, folder);
  KIVPointedDocument& entry = m_entries.emplace_back(m_holder, name);
  const KIVUnicodeString nearPath =
      near.IsEmpty() ? name.path : KIVFromPath((folder / KIVToPath(near)).lexically_normal());
  if (nearPath != name.path && !HasLeftBehind(folder, KIVToPath(near), KIVToPath(name.path))) {
    entry.m_nearPath = nearPath;
    // Whoever needs a missing document looks for it once more, and tells the user.
    const bool isFound = !KIVSessionState<PlacesOfOpen>().Find(name, nearPath).path.IsEmpty();
    if (isFound && entry.Locate()) return entry;
  }
  KIVDocument* const open = name.InSession();
  open ? entry.Bind(*open) : entry.Wait();
  return entry;
}

void KIVPointedDocuments::ReadAheadAfter(const KIVPointedDocument& first, KIVFlavorParam flavor) {
  if (!KIVReadAheadScope::Files()) KIVReadAheadScope::NoteSingle(this);
  const std::shared_ptr<KIVFilesAhead> files = KIVReadAheadScope::Files();
  if (!files || m_readAheadBy.lock() == files) return;
  m_readAheadBy = files;
  std::vector<std::string> paths;
  FullPaths fullPaths;
  bool isBehind = false;
  for (const KIVPointedDocument& entry : m_entries) {
    if (isBehind && !entry.m_target && entry.MayLoad(flavor)) {
      paths.push_back(KIVToPath(fullPaths.Of(entry.LikelyPlace())));
    }
    isBehind |= &entry == &first;
  }
  if (!paths.empty()) files->Expect(paths);
}

void KIVPointedDocuments::LookAhead() {
  if (std::exchange(m_hasLookedAhead, true)) return;
  std::vector<KIVUnicodeString> paths;
  FullPaths fullPaths;
  for (const KIVPointedDocument& entry : m_entries) {
    const bool isWanted = !entry.m_target && entry.m_search == KIVPointedDocument::Search::NotTried;
    if (!isWanted || entry.MayLoad(DEFAULT_PRIORITY)) continue;
    paths.push_back(fullPaths.Of(entry.LikelyPlace()));
  }
  KIVDocumentFile::ReadHeaders(paths);
}

void KIVPointedDocuments::Withdraw() {
  KIVReadAheadScope::EndRunOf(this);
  for (KIVPointedDocument& entry : m_entries) entry.Withdraw();
}
