// Where the visualization file of a document lies, and when it is made.

#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <ctime>
#include <memory>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "platform/document/KIVDocEnvManager.h"
#include "platform/document/KIVDocument.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVIUnload.h"
#include "platform/document/KIVOpenScope.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/representation/KIVPrdRepServices.h"
#include "platform/representation/KIVVisualizationFile.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVSessionState.h"
#include "platform/system/KIVTime.h"
#include "platform/visualization/KIVDrawing.h"
#include "platform/visualization/KIVI3DGeoVisu.h"
#include "platform/visualization/KIVModelNotification.h"

namespace fs = std::filesystem;

namespace {

// The end of the name of a visualization file, behind the name of the document's file; "0" stands
// for any digit.
constexpr std::string_view NameEnd = ".0000-00-00-00-00-00.cgr";

using Head = KIVVisualizationFile::Head;

// What is known of each document's file and of its visualization file. The time stamp lies inside
// the document's file and is read again only when that file has changed.
struct KnownStamps {
  struct Entry {
    fs::file_time_type written;
    KIVTime stamp{0};
    // The head and the date of the visualization file that was found or made for `stamp`.
    std::unique_ptr<const Head> head;
    fs::file_time_type made;
    // The KIVDrawing in which the visualization file was last found to be up to date, and that file
    // as a document, if it was open then.
    unsigned long drawing = 0;
    KIVDocument_var file = nullptr;
    // The KIVDrawing that has found no visualization file, and could not make one.
    unsigned long drawingWithout = 0;
    // Whether a visualization file was up to date once, perhaps for a former state of the document.
    bool hadFile = false;
    // Whether that was so for a former state, and something may still show it.
    bool hadFormerFile = false;

    bool IsOfThisDrawing() const { return drawing != 0 && drawing == KIVDrawing::Current(); }
    bool IsMissingInThisDrawing() const {
      return drawingWithout != 0 && drawingWithout == KIVDrawing::Current();
    }
  };
  std::unordered_map<KIVUnicodeString, Entry> ofDocument;
  /// The documents that have or had a part number, by that number. Made when first asked for.
  std::optional<std::unordered_map<KIVUnicodeString, std::unordered_set<KIVUnicodeString>>>
      byPartNumber;

  void NotePartNumber(const KIVUnicodeString& document, const Head& head) {
    if (byPartNumber && !head.partNumber.IsEmpty()) {
      (*byPartNumber)[head.partNumber].insert(document);
    }
  }
};

KnownStamps::Entry& KnownOf(const KIVUnicodeString& document, fs::file_time_type written) {
  KnownStamps::Entry& known = KIVSessionState<KnownStamps>().ofDocument[document];
  if (known.written != written) {
    const bool hadFile = known.hadFile;
    known = {written, 0, nullptr, {}};
    known.hadFile = known.hadFormerFile = hadFile;
  }
  return known;
}

// When the file at a path was last written; nothing when there is no file.
std::optional<fs::file_time_type> WhenWritten(const KIVUnicodeString& path) {
  std::error_code error;
  const fs::directory_entry file(KIVToPath(path), error);
  if (!file.is_regular_file(error)) return std::nullopt;
  const fs::file_time_type time = file.last_write_time(error);
  return error ? std::nullopt : std::optional(time);
}

KIVTime StampOf(KIVIDocId& id, fs::file_time_type written) {
  KIVTime& stamp = KnownOf(id.GetIdentifier(), written).stamp;
  if (!stamp.GetStatus() && FAILED(id.GetDocEnvironment()->GetRecord(&id, stamp))) stamp = 0;
  return stamp;
}

KIVUnicodeString FileName(const KIVUnicodeString& document, const KIVTime& stamp) {
  const std::time_t seconds = stamp.GetTimeInSeconds();
  const bool isLocal = KIVCacheSetting::CreateCacheSetting()->GetTimeFormatW();
  std::tm fields{};
  isLocal ? localtime_r(&seconds, &fields) : gmtime_r(&seconds, &fields);
  char end[64];
  std::strftime(end, sizeof end, ".%Y-%m-%d-%H-%M-%S.cgr", &fields);
  return document + end;
}

// The path of the document to which a visualization file belongs, by its name; empty for any other
// file.
std::string DocumentOf(std::string_view file) {
  if (file.size() <= NameEnd.size()) return {};
  const std::size_t length = file.size() - NameEnd.size();
  const auto fits = [](char a, char b) { return b == '0' ? a >= '0' && a <= '9' : a == b; };
  if (!std::equal(file.begin() + length, file.end(), NameEnd.begin(), fits)) return {};
  return std::string(file.substr(0, length));
}

// The visualization files that lie in the folders seen so far. A folder may hold thousands of
// parts, so it is listed once in a session; outdated files that another session writes there
// afterwards are deleted by a later session.
struct KnownFiles {
  std::unordered_set<std::string> folders;
  std::unordered_map<std::string, std::vector<fs::path>> ofDocument;
};

void DeleteOutdated(const fs::path& current) {
  KnownFiles& known = KIVSessionState<KnownFiles>();
  std::error_code error;
  if (known.folders.insert(current.parent_path().string()).second) {
    for (fs::directory_iterator entry(current.parent_path(), error), end; entry != end;
         entry.increment(error)) {
      const std::string document = DocumentOf(entry->path().string());
      if (!document.empty()) known.ofDocument[document].push_back(entry->path());
    }
  }
  std::vector<fs::path>& files = known.ofDocument[DocumentOf(current.string())];
  for (const fs::path& file : std::exchange(files, {current})) {
    if (file == current) continue;
    const KIVUnicodeString path = KIVFromPath(file);
    const auto remove = [&](std::size_t number) {
      return fs::remove(KIVToPath(KIVVisualizationFile::PathOfOther(path, number)), error);
    };
    for (std::size_t number = 0; remove(number);) ++number;
  }
}

/// Gives a new visualization file the latest date among its own and those of the documents that it
/// shows. These may have a date in the future, as after unpacking an archive from another time
/// zone, and the visualization file must not pass for older.
void DateAsLatest(const KIVUnicodeString& path, const KIVUnicodeString& document,
                  const Head& head) {
  auto latest = WhenWritten(path);
  const auto now = latest;
  latest = std::max(latest, WhenWritten(document));
  for (const auto& source : head.sources) latest = std::max(latest, WhenWritten(source.path));
  std::error_code shownByTheNextSearch;
  if (latest > now) fs::last_write_time(KIVToPath(path), *latest, shownByTheNextSearch);
}

HRESULT Produce(KIVIDocId& id, const KIVTime& stored, const KIVUnicodeString& path) {
  const KIVOpenScope inPassing;  // so nobody is told of a document that comes and goes
  KIVDocument* document = nullptr;
  const HRESULT opened = KIVDocumentServices::Open(&id, document);
  if (FAILED(opened)) return E_FAIL;
  // The visualization file must show the document as it is stored, not with the user's edits.
  if (opened == S_FALSE && !KIVVisualizationFile::IsAsStored(*document, stored)) return E_FAIL;
  const HRESULT written = KIVVisualizationFile::Write(*document, path);
  // Unloads the document if it was opened only for this. It stays open when KIVLockDocument was
  // called for it meanwhile.
  if (opened == S_OK) (void)KIVUnloadAfterReading(document);
  if (written != S_OK) return written;

  DeleteOutdated(KIVToPath(path));
  const std::optional<Head> head = KIVVisualizationFile::ReadHead(path);
  if (head) DateAsLatest(path, id.GetIdentifier(), *head);
  for (std::size_t number = 0; head && number <= head->others.size(); ++number) {
    const KIVUnicodeString file = KIVVisualizationFile::PathOfOther(path, number);
    const auto view = KIVI3DGeoVisu_var::Existing(KIVDocumentServices::GetDocumentInSession(file));
    if (view) view->ModifyRep(KIVModify(view, IID_KIVBaseUnknown));
  }
  return S_OK;
}

/// Whether the document is open and differs from its file.
bool HasOtherState(const KIVUnicodeString& path, const KIVTime& stored) {
  const KIVDocument* const document = KIVDocumentServices::GetDocumentInSession(path);
  return document && !KIVVisualizationFile::IsAsStored(*document, stored);
}

/// Whether the other documents whose shapes the visualization file holds are as they were when it
/// was made. A document that had edits then was left out of the file; as long as it has edits, it
/// counts as unchanged.
bool HasItsSources(const KnownStamps::Entry& known) {
  return known.head && std::ranges::all_of(known.head->sources, [&](const auto& source) {
           const KIVTime stored = KIVVisualizationFile::StoredTimeOf(source.path);
           const bool isAsThen = stored == source.stamp ||
                                 (!source.stamp.GetStatus() && HasOtherState(source.path, stored));
           return isAsThen && WhenWritten(source.path) <= known.made;
         });
}

/// Whether a file can be made in the folder of `path`, or replaced there.
bool MayWriteBeside(const KIVUnicodeString& path) {
  return access(KIVToPath(path).parent_path().c_str(), W_OK) == 0;
}

/// Whether the visualization file at that path is up to date.
bool IsCurrent(const KIVUnicodeString& document, fs::file_time_type written,
               const KIVUnicodeString& path) {
  // Two states of a document may have the same time stamp, which counts seconds. So the dates of
  // the files are compared, too.
  const auto made = WhenWritten(path);
  if (!made || *made < written) return false;
  KnownStamps::Entry& known = KnownOf(document, written);
  if (!known.head || known.made != *made) {
    std::optional<Head> head = KIVVisualizationFile::ReadHead(path);
    known.head = head ? std::make_unique<const Head>(std::move(*head)) : nullptr;
    known.made = *made;
    if (known.head) KIVSessionState<KnownStamps>().NotePartNumber(document, *known.head);
  }
  if (!HasItsSources(known) || (known.head->isMissing && MayWriteBeside(path))) return false;
  known.drawing = KIVDrawing::Current();
  known.file = nullptr;
  known.drawingWithout = 0;
  known.hadFile = true;
  return true;
}

HRESULT Seek(KIVIDocId* id, bool produce, const KIVTime* knownStamp, KIVUnicodeString& path) {
  if (!id) return E_INVALIDARG;
  if (id->GetType() != "KIVPart" && id->GetType() != "KIVShape") return E_NOINTERFACE;
  const KIVUnicodeString document = id->GetIdentifier();
  const auto& all = KIVSessionState<KnownStamps>().ofDocument;
  const auto known = all.find(document);
  if (known != all.end() && known->second.IsOfThisDrawing()) {
    path = FileName(document, known->second.stamp);
    return S_OK;
  }
  const auto written = WhenWritten(document);
  if (!written) return E_FAIL;
  const KIVTime stamp =
      knownStamp && knownStamp->GetStatus() ? *knownStamp : StampOf(*id, *written);
  // A file that can't be read has no stamp. Produce opens it all the same: that tells the user why.
  const bool isReadable = stamp.GetStatus();
  if (!isReadable && !produce) return E_FAIL;
  path = FileName(document, stamp);
  if (IsCurrent(document, *written, path)) return S_OK;
  if (!produce) return E_FAIL;
  // The parts of a library may lie in a folder in which the user must not write. Then the part is
  // not even opened.
  if (isReadable && !MayWriteBeside(path) && !WhenWritten(path) &&
      !KIVDocumentServices::GetDocumentInSession(id)) {
    return KIVCacheRefused;
  }
  const HRESULT result = Produce(*id, StampOf(*id, *written), path);
  if (result != S_OK) return result;
  return IsCurrent(document, *written, path) ? S_OK : E_FAIL;
}

/// Finds the visualization file for a view. Makes it again when this session had one: then somebody
/// else has saved the document since, or another one whose shapes it shows. A view may show the
/// document in thousands of places, so a failure holds for the whole KIVDrawing.
bool SeekToDraw(KIVIDocId* id, KIVUnicodeString& path) {
  auto& all = KIVSessionState<KnownStamps>().ofDocument;
  const auto known = id ? all.find(id->GetIdentifier()) : all.end();
  if (known == all.end()) return Seek(id, false, nullptr, path) == S_OK;
  KnownStamps::Entry& entry = known->second;  // stays where it is when Seek adds others
  if (entry.IsMissingInThisDrawing()) return false;
  if (Seek(id, entry.hadFile, nullptr, path) == S_OK) return true;
  // Another document whose shapes the file shows may have unsaved changes on top of saved ones.
  // Until the user saves these too, the former file is better than a gap.
  if (entry.head && WhenWritten(path)) {
    entry.drawing = KIVDrawing::Current();
    return true;
  }
  entry.drawingWithout = KIVDrawing::Current();
  return false;
}

/// Makes the visualization file at `path` anew when its triangles, or those of the file of a
/// further representation, are damaged. The file is removed first, since its head may be sound and
/// it would pass for up to date.
bool MakeAgain(KIVIDocId* id, const KIVUnicodeString& path) {
  std::error_code error;
  fs::remove(KIVToPath(path), error);
  KIVSessionState<KnownStamps>().ofDocument[id->GetIdentifier()].drawing = 0;
  KIVUnicodeString made;
  return Seek(id, true, nullptr, made) == S_OK;
}

}  // namespace

HRESULT KIVPrdRepServices::SeekInCache(KIVIDocId* document, const char* kind, char*& path,
                                       int produce, const KIVUnicodeString&, const KIVTime* stamp) {
  path = nullptr;
  if (!kind || std::strcmp(kind, "cgr") != 0) return E_NOINTERFACE;
  KIVUnicodeString found;
  const HRESULT result = Seek(document, produce, stamp, found);
  if (result == S_OK)
    path = std::strcpy(new char[found.ToUtf8().size() + 1], found.ConvertToChar());
  return result;
}

HRESULT KIVPrdRepServices::SeekInCacheDirectDocInfoAccess(
    KIVIDocId* document, const char* kind, char*& path, int produce, const KIVUnicodeString& idText,
    const KIVTime& stamp, const KIVUnicodeString&, const KIVUnicodeString&) {
  return SeekInCache(document, kind, path, produce, idText, &stamp);
}

KIVTime KIVVisualizationFile::StoredTimeOf(const KIVUnicodeString& document) {
  const auto written = WhenWritten(document);
  KIVIDocId_var id;
  if (!written || FAILED(KIVDocEnvManager::GetEnvironment("File")->GetDocId(document, "", id))) {
    return 0;
  }
  return StampOf(*id, *written);
}

const Head* KIVVisualizationFile::GetHead(KIVIDocId* document) {
  const auto& known = KIVSessionState<KnownStamps>().ofDocument;
  const KIVUnicodeString name = document ? document->GetIdentifier() : "";
  auto entry = known.find(name);
  if (KIVUnicodeString path; entry == known.end() && Seek(document, false, nullptr, path) == S_OK) {
    entry = known.find(name);
  }
  return entry == known.end() ? nullptr : entry->second.head.get();
}

std::vector<KIVUnicodeString> KIVVisualizationFile::FindParts(const KIVUnicodeString& partNumber) {
  KnownStamps& known = KIVSessionState<KnownStamps>();
  if (!known.byPartNumber) {
    known.byPartNumber.emplace();
    for (const auto& [document, entry] : known.ofDocument) {
      if (entry.head) known.NotePartNumber(document, *entry.head);
    }
  }
  std::vector<KIVUnicodeString> parts;
  const auto namesakes = known.byPartNumber->find(partNumber);
  if (namesakes == known.byPartNumber->end()) return parts;
  for (const KIVUnicodeString& document : namesakes->second) {
    const Head* const head = known.ofDocument[document].head.get();
    if (head && head->partNumber == partNumber) parts.push_back(document);
  }
  return parts;
}

KIVDocument* KIVVisualizationFile::GetInSession(KIVIDocId* document) {
  // A visualization file that this session has never found can't be open. That answer needs no
  // disk.
  auto& all = KIVSessionState<KnownStamps>().ofDocument;
  const auto entry = document ? all.find(document->GetIdentifier()) : all.end();
  if (entry == all.end() || !entry->second.head) return nullptr;
  KnownStamps::Entry& known = entry->second;
  if (known.IsMissingInThisDrawing()) return nullptr;
  const bool isKnown = known.IsOfThisDrawing();
  if (isKnown && known.file && !known.file->IsNull()) return known.file;
  known.file = KIVDocumentServices::GetDocumentInSession(FileName(entry->first, known.stamp));
  if (!known.file || isKnown) return known.file;
  if (WhenWritten(entry->first) != known.written || !HasItsSources(known)) return nullptr;
  if (!known.head->isMissing) known.drawing = KIVDrawing::Current();
  return known.file;
}

bool KIVVisualizationFile::WasReplaced(KIVIDocId* document) {
  const auto& all = KIVSessionState<KnownStamps>().ofDocument;
  const auto entry = document ? all.find(document->GetIdentifier()) : all.end();
  return entry != all.end() && entry->second.hadFormerFile;
}

void KIVVisualizationFile::NoteFormerUnused(KIVIDocId* document) {
  auto& all = KIVSessionState<KnownStamps>().ofDocument;
  if (const auto entry = all.find(document->GetIdentifier()); entry != all.end()) {
    entry->second.hadFormerFile = false;
  }
}

KIVDocument* KIVVisualizationFile::Open(KIVIDocId* document,
                                        const KIVUnicodeString& representation) {
  KIVDocument* file = GetInSession(document);
  KIVUnicodeString path = file ? file->StorageName() : KIVUnicodeString();
  if (!file && !SeekToDraw(document, path)) return nullptr;
  const KIVUnicodeString first = path;
  const Head* const head = GetHead(document);
  const auto other = std::ranges::find_if(
      head->others, [&](const auto& names) { return names.Locate(representation) != 0; });
  if (other != head->others.end()) {
    path = PathOfOther(path, other - head->others.begin() + 1);
  } else if (file) {
    return file;
  }
  // The caller is about to draw the file, whose head doesn't tell whether its triangles are sound.
  // So they are read before it is opened.
  const bool isOpen = KIVDocumentServices::GetDocumentInSession(path);
  if (!isOpen && !Read(path) && !MakeAgain(document, first)) return nullptr;
  return SUCCEEDED(KIVDocumentServices::Open(path, file, "cgr")) ? file : nullptr;
}
