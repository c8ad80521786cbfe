#include <algorithm>
#include <filesystem>
#include <locale>
#include <sstream>
#include <unordered_map>
#include <unordered_set>

#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVDocumentState.h"
#include "platform/document/KIVDocumentTable.h"
#include "platform/document/KIVFailToWrite.h"
#include "platform/document/KIVIDataObject.h"
#include "platform/document/KIVIDocPersistencyExits.h"
#include "platform/document/KIVIExportTypeManager.h"
#include "platform/document/KIVSession.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVLastErrorScope.h"
#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/KIVObject.h"

using namespace kiv_document;

namespace {

using OtherFile = KIVDocumentFile::OtherFile;

bool HasFile(const KIVDocument& document) {
  return document.IsSaved() && !KIVDocId::IsBareName(document.StorageName());
}

/// The path for a save under the name that the document has; a bare name goes into `folder`.
KIVUnicodeString ProposedPath(const KIVDocument& document, const KIVUnicodeString& folder) {
  if (!KIVDocId::IsBareName(document.StorageName())) return document.StorageName();
  KIVUnicodeString file = document.displayName();
  if (KIVDocumentType::Resolve("", file) != document.IsA()) {
    file += KIVUnicodeString(".") + document.IsA();
  }
  return KIVDocId::FullPath(KIVMakePath(folder, file));
}

/// The folder of the nearest document that uses this one, directly or not, and has a path; else of
/// one that has used it, since an undo can bring this one back there, or its user may look for it
/// there. Empty, which stands for the working folder, when none had a path.
KIVUnicodeString FolderAmongUsers(const KIVDocument& document) {
  for (const int links : {1, 0}) {
    std::vector<const KIVDocument*> above{&document};
    for (std::size_t i = 0; i < above.size(); ++i) {
      for (const KIVPointedDocument* const entry : above[i]->State().pointedBy) {
        const KIVDocument& user = entry->Holder().document;
        if (entry->LinkCount() < links || entry->Holder().IsClipboard()) continue;
        const KIVUnicodeString path = user.StorageName();
        if (!KIVDocId::IsBareName(path)) return KIVDocId::FolderOf(path);
        if (std::ranges::find(above, &user) == above.end()) above.push_back(&user);
      }
    }
  }
  return document.State().usedIn;
}

/// Whether the suffix of the path names another document type. An open goes by the suffix, so such
/// a file would not open again.
bool NamesAnotherType(const KIVUnicodeString& path, const KIVDocument& document) {
  const KIVString named = KIVDocumentType::Resolve("", path);
  return named != document.IsA() && KIVDocumentType::Find(named.c_str());
}

HRESULT RefuseEnding(const KIVUnicodeString& path, const KIVDocument& document) {
  return Fail(kOtherEnding, {path, document.IsA()});
}

/// Calls ExecuteBeforeSave, `write` and ExecuteAfterSave.
HRESULT Between(KIVIDocPersistencyExits* exits, KIVDocument& document,
                const std::function<HRESULT()>& write) {
  if (!exits) return write();
  const HRESULT before = Guarded([&] { (void)exits->ExecuteBeforeSave(&document); });
  const HRESULT result = FAILED(before) ? before : write();
  const KIVLastErrorScope reason;
  (void)Listed(Guarded([&] { (void)exits->ExecuteAfterSave(&document); }));
  return result;
}

HRESULT BetweenAllExits(KIVDocument& document, const std::function<HRESULT()>& write) {
  const KIVIDocOwnExits_var own(&document);
  const KIVIDocPersistencyExits_var further = KIVFurtherExitsOf(document);
  return Between(further.Get(), document, [&] { return Between(own.Get(), document, write); });
}

/// One save: a document and, before it, those that it points at and that have no file yet. All get
/// their paths first (`savingAs`), because they may point at each other. Each gets its path as
/// storage name once it is written.
class SaveRun {
 public:
  /// `awaited` gets the documents that are saved to a path where a link of another document expects
  /// them.
  explicit SaveRun(std::vector<KIVDocument_var>& awaited) : m_awaited(awaited) {}

  ~SaveRun() {
    for (KIVDocument* const document : m_documents) document->State().savingAs = "";
  }

  /// Saves the document to this path. When that is empty, saves it where the documents that use it
  /// look for it.
  HRESULT Run(KIVDocument& document, const KIVUnicodeString& path, OtherFile otherFile) {
    Collect(document, path.IsEmpty() ? PathBeside(document, FolderAmongUsers(document)) : path);
    if (const HRESULT result = CheckPaths(); FAILED(result)) return result;
    for (std::size_t i = m_documents.size(); i-- > 0;) {
      const HRESULT result = Write(*m_documents[i], i == 0 ? otherFile : OtherFile::Refuse);
      if (FAILED(result)) {
        MarkHoldersOfUnwritten(i);
        return result;
      }
    }
    return S_OK;
  }

 private:
  void Collect(KIVDocument& document, const KIVUnicodeString& path) {
    Add(document, path);
    const KIVUnicodeString folder = KIVDocId::FolderOf(path);
    for (std::size_t i = 0; i < m_documents.size(); ++i) {
      for (KIVDocument* const pointed : m_documents[i]->IsPointingAt()) {
        if (NeedsFile(*pointed)) Add(*pointed, PathBeside(*pointed, folder));
      }
    }
  }

  static bool NeedsFile(const KIVDocument& document) {
    return !HasFile(document) && document.SaveOperationAllowed() &&
           document.State().savingAs.IsEmpty();
  }

  KIVUnicodeString PathBeside(const KIVDocument& document, const KIVUnicodeString& folder) const {
    const KIVUnicodeString proposed = ProposedPath(document, folder);
    if (!document.State().isNameProposed) return proposed;
    std::filesystem::path path = KIVToPath(proposed);
    const std::string stem = path.stem(), suffix = path.extension();
    for (int number = 2; IsTaken(path, document); ++number) {
      path.replace_filename(stem + " (" + std::to_string(number) + ")" + suffix);
    }
    return KIVFromPath(path);
  }

  bool IsTaken(const std::filesystem::path& file, const KIVDocument& document) const {
    std::error_code isNone;
    const KIVUnicodeString path = KIVFromPath(file);
    const KIVDocument* const owner = KIVDocumentTable::Get().Find(path, false);
    return (owner && owner != &document) || std::filesystem::exists(file, isNone) ||
           std::ranges::any_of(m_documents, [&](const KIVDocument* other) {
             return other->State().savingAs == path;
           });
  }

  void Add(KIVDocument& document, const KIVUnicodeString& path) {
    m_documents.push_back(&document);
    document.State().savingAs = path;
  }

  /// Refuses the save when two open documents would then have the same file.
  HRESULT CheckPaths() const {
    std::unordered_set<KIVUnicodeString> paths;
    for (const KIVDocument* const document : m_documents) {
      const KIVUnicodeString& path = document->State().savingAs;
      if (NamesAnotherType(path, *document)) return RefuseEnding(path, *document);
      const KIVDocument* const owner = KIVDocumentTable::Get().Find(path, false);
      if ((owner && owner != document) || !paths.insert(KIVDocId::FileBehind(path)).second) {
        return Fail(kOtherFile, path);
      }
    }
    return S_OK;
  }

  HRESULT Write(KIVDocument& document, OtherFile otherFile) {
    return BetweenAllExits(document, [&] {
      KIVDocumentState& state = document.State();
      const HRESULT result = state.file.Save(document, state.savingAs, otherFile);
      if (FAILED(result)) return result;

      if (state.savingAs != document.StorageName()) {
        const std::size_t holders = state.pointedBy.size();
        KIVDocumentTable::Get().Rename(document, state.savingAs);
        if (state.pointedBy.size() > holders) m_awaited.push_back(&document);
        // Renaming marks all documents with links to this one as changed. But the files that this
        // run has written name the new path already.
        for (KIVDocument* const holder : document.IsPointedBy()) {
          if (m_written.contains(holder)) holder->SetDirty(0);
        }
      }
      state.isSaved = true;
      state.isNameProposed = false;
      state.dirty = 0;
      state.isReadOnly = false;
      m_written.insert(&document);
      return S_OK;
    });
  }

  /// Call this when a document could not be written. Files that were written before it may name the
  /// path that it was to get, so their documents count as changed again.
  void MarkHoldersOfUnwritten(std::size_t failed) {
    for (std::size_t i = 0; i <= failed; ++i) {
      for (KIVDocument* const holder : m_documents[i]->IsPointedBy()) {
        if (m_written.contains(holder)) holder->SetDirty(1);
      }
    }
  }

  std::vector<KIVDocument*> m_documents;  // Written from the last to the first.
  std::unordered_set<const KIVDocument*> m_written;
  std::vector<KIVDocument_var>& m_awaited;
};

HRESULT SaveAt(KIVDocument& document, const KIVUnicodeString& path, OtherFile otherFile) {
  const KIVMemoryReserve reserve;
  std::vector<KIVDocument_var> awaited;
  HRESULT result = S_OK;
  try {
    result = SaveRun(awaited).Run(document, path, otherFile);
  } catch (const std::bad_alloc&) {
    result = Fail(kNoMemoryToSave, document.StorageName());
  }
  result = Listed(result);
  if (!awaited.empty()) KIVAnnounceArrival(awaited);
  return result;
}

HRESULT CheckSave(const KIVDocument* document, bool hasName) {
  const bool canSave =
      document && document->SaveOperationAllowed() && document->State().savingAs.IsEmpty();
  if (!canSave) return Fail(kNeverSaved, {});
  return hasName ? S_OK : Fail(kNoName, document->displayName());
}

/// Saves a document where it lies, or where those that use it look for it.
HRESULT SaveInPlace(KIVDocument& document) {
  const KIVUnicodeString path = document.StorageName();
  // The user may have got the right to write the file since the document was opened.
  if (document.State().isReadOnlyByFile) (void)document.ComputeReadOnly();
  if (document.IsReadOnly() && document.IsSaved()) {
    const char* const reason = WhyUnwritable(path);
    return Listed(Fail(reason == kNoFolder ? kNoFolder : kReadOnly, path));
  }
  return SaveAt(document, /*path=*/"", OtherFile::Refuse);
}

using Ring = std::vector<KIVDocument*>;

/// All documents, each after those that it uses. Documents that use each other are a ring, the
/// deepest first. (This is Tarjan's search for strongly connected components.)
std::vector<Ring> RingsFromBelow() {
  std::vector<Ring> rings;
  std::vector<KIVDocument*> path;
  // The first place in `path` whose document this one uses, also by way of others; kInRing once its
  // ring is complete.
  std::unordered_map<const KIVDocument*, std::size_t> reached;
  constexpr std::size_t kInRing = -1;
  const std::function<std::size_t(KIVDocument&)> visit = [&](KIVDocument& document) {
    const std::size_t place = path.size();
    const auto [entry, isNew] = reached.emplace(&document, place);
    std::size_t& first = entry->second;
    if (!isNew) return first;
    path.push_back(&document);
    for (KIVDocument* const used : document.IsPointingAt()) first = std::min(first, visit(*used));
    if (first == place) {
      rings.emplace_back(path.rbegin(), path.rend() - place);
      path.resize(place);
      for (const KIVDocument* const each : rings.back()) reached[each] = kInRing;
    }
    return first;
  };
  for (KIVDocument* const document : KIVSession::GetPtrSession()->GetDocuments()) visit(*document);
  return rings;
}

/// Saves what has changed, but nothing that counts on a refused document.
class SaveFromBelow {
 public:
  /// The result is that of the first refusal, with its reason as last error.
  HRESULT Run() {
    // An application may change further documents during a save, as one that notes in each part
    // where it is used. One that does so whenever it can must not keep us for ever.
    int rounds = 0;
    do {
      m_hasSaved = false;
      for (const Ring& ring : RingsFromBelow()) SaveRing(ring);
    } while (m_hasSaved && ++rounds < 10);
    return m_reason ? KIVError::KIVSetLastError(m_reason, nullptr, m_result) : m_result;
  }

 private:
  HRESULT SaveOne(KIVDocument& document) {
    // One without a name gets one when others use it.
    const bool hasName = !document.StorageName().IsEmpty() || !document.IsPointedBy().IsEmpty();
    const HRESULT check = CheckSave(&document, hasName);
    const HRESULT result = FAILED(check) ? Listed(check) : SaveInPlace(document);
    if (SUCCEEDED(result)) {
      m_hasSaved = true;
      // An application that notes each version in the document does so after any save: one more
      // would only make another version.
      if (document.HasEdits()) m_noted.insert(&document);
    } else if (SUCCEEDED(m_result)) {
      m_result = result;
      m_reason = KIVError::KIVGetLastError(result);
    }
    return result;
  }

  /// Whether the document gets its file only with those that use it: they have no folder yet.
  static bool AwaitsUsers(const KIVDocument& document) {
    return KIVDocId::IsBareName(document.StorageName()) && FolderAmongUsers(document).IsEmpty() &&
           std::ranges::any_of(document.IsPointedBy(), &KIVDocument::HasEdits);
  }

  void SaveRing(Ring ring) {
    bool mayCount = std::ranges::none_of(ring, [&](const KIVDocument* document) {
      return m_refused.contains(document) ||
             std::ranges::any_of(document->IsPointingAt(),
                                 [&](const KIVDocument* used) { return m_refused.contains(used); });
    });
    if (mayCount && ring.size() == 1 && AwaitsUsers(*ring.front())) return;
    // One that is going to be refused goes before those that count on it.
    if (ring.size() > 1) {
      std::stable_partition(ring.begin(), ring.end(), [](const KIVDocument* document) {
        return document->State().file.IsChangedByOther(document->StorageName());
      });
    }
    for (KIVDocument* const document : ring) {
      if (!mayCount || !document->HasEdits() || m_noted.contains(document)) continue;
      if (FAILED(SaveOne(*document))) mayCount = document->IsReadOnly();
    }
    if (!mayCount) m_refused.insert(ring.begin(), ring.end());
  }

  bool m_hasSaved = false;                           ///< In this round.
  std::unordered_set<const KIVDocument*> m_noted;    ///< Changed by their own save.
  std::unordered_set<const KIVDocument*> m_refused;  ///< And what uses them.
  HRESULT m_result = S_OK;
  KIVError_var m_reason;
};

HRESULT Export(KIVDocument& document, const KIVUnicodeString& path, const KIVString& format) {
  const KIVString managerType = document.IsA() + ("_" + format);
  if (const auto manager = KIVInstantiate<KIVIExportTypeManager>(managerType.c_str())) {
    return manager->ExportData(&document, path);
  }
  const auto refuse = [&] { return Listed(Fail(kNoSuchExport, {path, document.IsA()})); };
  const KIVIDataObject_var data(&document);
  if (!data || !data->QueryGetData(format)) return refuse();

  std::ostringstream text;
  text.imbue(std::locale::classic());  // no commas in the numbers of a converter
  data->ExportData(format, static_cast<std::ostream*>(&text));
  // A format that is listed but has no converter writes nothing.
  if (text.view().empty()) return refuse();
  return SUCCEEDED(KIVWriteFile(KIVToPath(path), text.view())) ? S_OK
                                                               : Listed(KIVFailToWrite(path));
}

}  // namespace

HRESULT KIVDocumentServices::Save(KIVDocument* document) {
  const HRESULT check = CheckSave(document, document && !document->StorageName().IsEmpty());
  return FAILED(check) ? check : SaveInPlace(*document);
}

HRESULT KIVDocumentServices::SaveAll() {
  const KIVMemoryReserve reserve;
  return SaveFromBelow().Run();
}

HRESULT KIVDocumentServices::SaveAs(KIVDocument* document, const KIVUnicodeString& path,
                                    const char* format) {
  const KIVMemoryReserve reserve;
  const bool isExport = document && !document->IsNull() && format && *format &&
                        KIVDocumentType::Resolve(format, "") != document->IsA();
  if (isExport && !path.IsEmpty()) {
    const KIVUnicodeString fullPath = KIVDocId::FullPath(path);
    const bool isDocument = KIVDocumentTable::Get().Find(fullPath, false) != nullptr;
    return isDocument ? Listed(Fail(kOtherFile, fullPath)) : Export(*document, path, format);
  }
  if (const HRESULT check = CheckSave(document, !path.IsEmpty()); FAILED(check)) return check;
  const KIVUnicodeString fullPath = KIVDocId::FullPath(path);
  // Who names "shelf.step" without a format means an export.
  const KIVString ending = KIVDocumentType::Resolve("", path);
  if (!ending.empty() && ending != document->IsA() && fullPath != document->StorageName()) {
    return Listed(RefuseEnding(fullPath, *document));
  }
  return SaveAt(*document, fullPath, OtherFile::Replace);
}

HRESULT KIVDocumentServices::SaveCopy(KIVDocument* document, const KIVUnicodeString& path) {
  const KIVMemoryReserve reserve;
  if (const HRESULT check = CheckSave(document, !path.IsEmpty()); FAILED(check)) return check;
  const KIVUnicodeString fullPath = KIVDocId::FullPath(path);
  if (NamesAnotherType(fullPath, *document)) return Listed(RefuseEnding(fullPath, *document));
  if (KIVDocumentTable::Get().Find(fullPath, false)) return Listed(Fail(kOtherFile, fullPath));
  return Listed(
      BetweenAllExits(*document, [&] { return KIVDocumentFile::SaveCopy(*document, fullPath); }));
}
