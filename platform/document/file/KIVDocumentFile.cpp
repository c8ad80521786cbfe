/*
 * Reads, checks and saves the file of a document, and remembers what the next save has to know
 * about it. Read and Save both end by storing a sighting of the file and the numbers that pointed
 * documents have in it; a later Save compares against these and can then write changes alone.
 * Headers are kept apart from that, for the whole session, by path and file identity. The row
 * functions below report trouble by throwing KIVFileFailure, which the members here turn into a
 * result and, for Read and the two saves, into the last error.
 */
#include "platform/document/file/KIVDocumentFile.h"

#include <map>
#include <unordered_map>

#include "platform/document/KIVDocument.h"
#include "platform/document/KIVDocumentErrors.h"
#include "platform/document/KIVReadAheadScope.h"
#include "platform/document/file/KIVDocumentRows.h"
#include "platform/document/file/KIVFileFailure.h"
#include "platform/document/file/KIVFilesAhead.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/KIVSessionState.h"

namespace {

/// Sets the last error, for the user, and writes its cause to the log.
HRESULT Report(const KIVFileFailure& failure, const KIVUnicodeString& path) {
  const std::string key = failure.reason == KIVFileFailure::Unwritable
                              ? kiv_document::WhyUnwritable(path)
                              : "ERR_" + std::to_string(failure.reason);
  KIVSysLogAbend((key + " " + path.ConvertToChar() + ": " + failure.detail).c_str());
  const auto error = KIVNew<KIVSaveLoadError>(0, key.c_str(), "KIVFMSaveLoadError");
  const KIVUnicodeString parameters[] = {path, failure.detail};
  // Only for Newer does the message get the detail as its second parameter. For the other reasons
  // the detail appears in the log alone.
  error->SetNLSRequestParams(failure.reason == KIVFileFailure::Newer ? 2 : 1, parameters);
  return KIVError::KIVSetLastError(error);
}

HRESULT ToHeader(const KIVFileHead& head, KIVDocumentFileHeader& header) {
  if (FAILED(KIVUuid::FromString(head.document.uuid, header.uuid))) return E_FAIL;
  header.type = head.document.type;
  header.modified = head.document.modified;
  header.pointed.clear();
  for (const KIVPointedRow& row : head.pointed) {
    KIVUuid uuid = KIVUuid::Nil();
    // A pointed document without a readable UUID is left out, whereas a malformed UUID of the
    // document itself fails the whole header.
    if (SUCCEEDED(KIVUuid::FromString(row.uuid, uuid))) header.pointed.push_back(uuid);
  }
  return S_OK;
}

/// The headers of the files that were looked at. A file is not read again while it is unchanged.
struct KnownFiles {
  struct Entry {
    std::optional<KIVFileIdentity> identity;
    std::optional<KIVDocumentFileHeader> header;
  };

  /// The entry of a file; empty at first, and when the file has changed. `identity` is that of the
  /// file before it is read.
  static Entry& Of(const KIVUnicodeString& path, const std::optional<KIVFileIdentity>& identity) {
    Entry& entry = KIVSessionState<KnownFiles>().byPath[path];
    // Without an identity there is nothing to compare, so the entry is emptied at each call.
    // Because the identity is taken before the read, a file that is written in between looks
    // changed at the next call and is read again.
    if (!identity || entry.identity != identity) entry = {identity, std::nullopt};
    return entry;
  }

  std::unordered_map<KIVUnicodeString, Entry> byPath;
};

/// Writes the document to the file. Changes `numbers` only when it succeeds.
void Write(KIVDocument& document, const std::string& path, bool mayReplaceOther,
           KIVFileSighting& seen, KIVPointedNumbers& numbers) try {
  KIVPointedNumbers written;
  KIVWriteFileRows(path, mayReplaceOther, seen,
                   [&](KIVBlockChoice choice, const KIVBlockSink& put) {
                     // When only changes are written, links must keep the numbers they have in the
                     // file, since the unchanged blocks still use them. A whole file starts
                     // without numbers and gives them out afresh.
                     if (choice == KIVBlockChoice::Changed) written = numbers;
                     return KIVMakeRows(document.State(), path, choice, written, put);
                   });
  numbers = std::move(written);
} catch (const KIVFileFailure& failure) {
  // SQLite asks the reserve itself, unless the program has used it before this library did.
  if (failure.reason != KIVFileFailure::NoMemoryToWrite || !KIVMemoryReserve::Give()) throw;
  // `numbers` is still as it was, so the new try starts from the same state. The tries end when
  // one succeeds, fails for another reason, or the reserve has nothing left to give.
  Write(document, path, mayReplaceOther, seen, numbers);
}

}  // namespace

struct KIVDocumentFile::State {
  /// What a save to `path` has to know of the file that the document last read or wrote. If the
  /// document had another file earlier and returns to it now, this tells of that one, and the save
  /// writes it whole.
  KIVFileSighting SightingFor(const std::string& path) const {
    const auto earlier = saveByPath.find(KIVResolveLinks(path));
    if (earlier == saveByPath.end() || earlier->first == latest.path) return latest;
    // After saves to A, then B, a save to A again gets A's path and A's save number, but no
    // identity, as `latest` describes B. For a path not met before, the lines above return
    // `latest`, whose path is then a different one.
    return {earlier->first, earlier->second, std::nullopt, latest.failed};
  }

  void Remember(const KIVFileSighting& seen) {
    latest = seen;
    saveByPath[seen.path] = seen.save;
  }

  KIVFileSighting latest;
  KIVPointedNumbers numbers;  // In the latest file.
  // The number of the last save seen at each path, with links resolved, including the latest.
  std::map<std::string, std::int64_t> saveByPath;
};

KIVDocumentFile::KIVDocumentFile() : m_state(std::make_unique<State>()) {}

KIVDocumentFile::~KIVDocumentFile() = default;

HRESULT KIVDocumentFile::ReadHeader(const KIVUnicodeString& path,
                                    KIVDocumentFileHeader& header) try {
  const std::string file = KIVToPath(path);
  KnownFiles::Entry& known = KnownFiles::Of(path, KIVFileIdentity::Of(file));
  if (!known.header) {
    // A failure is not remembered, so the next call for this file tries to read it again.
    if (FAILED(ToHeader(KIVPeekAtFile(file), header))) return E_FAIL;
    known.header = header;
  }
  header = *known.header;
  return S_OK;
} catch (const KIVFileFailure&) {
  return E_FAIL;
}

void KIVDocumentFile::ReadHeaders(const std::vector<KIVUnicodeString>& wanted) {
  // Files with a known header are left out: ReadHeader itself looks whether these have changed.
  const auto& known = KIVSessionState<KnownFiles>().byPath;
  std::vector<KIVUnicodeString> paths;
  std::vector<std::string> files;
  for (const KIVUnicodeString& path : wanted) {
    if (const auto entry = known.find(path); entry != known.end() && entry->second.header) continue;
    paths.push_back(path);
    files.push_back(KIVToPath(path));
  }
  const std::vector<KIVFileGlance> glances = KIVGlanceAtFiles(files);
  for (std::size_t i = 0; i < paths.size(); ++i) {
    // Both lists were filled in step, so glance i belongs to path i. A file without a usable head
    // gets no header here, and ReadHeader later tries it by itself.
    const auto& [identity, head] = glances[i];
    KIVDocumentFileHeader header;
    if (head && SUCCEEDED(ToHeader(*head, header)))
      KnownFiles::Of(paths[i], identity).header = header;
  }
}

struct KIVDocumentFile::ReadAhead::Content {
  explicit Content(const KIVUnicodeString& file) : path(file) {
    const auto others = KIVReadAheadScope::Files();
    auto content = others ? others->Take(KIVToPath(path)) : std::nullopt;
    // What another reader fetched ahead is used only if the file still has the identity it had
    // then. Otherwise it is dropped and the file is read here.
    if (content && content->seen.identity == KIVFileIdentity::Of(KIVToPath(path))) {
      for (const KIVBlockRow& block : content->rows.blocks) blocks.Put(block);
      head = std::move(content->rows);
      seen = std::move(content->seen);
    } else {
      head = KIVReadFileRows(KIVToPath(path), seen, blocks);
    }
    if (KIVDocumentFileHeader header; SUCCEEDED(ToHeader(head, header))) {
      KnownFiles::Of(path, seen.identity).header = header;
    }
  }

  bool IsWhatLiesAt(const KIVUnicodeString& file) const {
    return file == path && KIVFileIdentity::Of(KIVToPath(file)) == seen.identity;
  }

  KIVUnicodeString path;
  KIVFileSighting seen;
  KIVBlockQueue blocks;
  KIVFileHead head;
};

KIVDocumentFile::ReadAhead::ReadAhead() = default;

KIVDocumentFile::ReadAhead::~ReadAhead() = default;

HRESULT KIVDocumentFile::ReadAhead::ReadHeader(const KIVUnicodeString& path,
                                               KIVDocumentFileHeader& header) try {
  // If reading throws, the assignment does not take place, and the content of the earlier file
  // stays.
  m_content = std::make_unique<Content>(path);
  return ToHeader(m_content->head, header);
} catch (const KIVFileFailure&) {
  return KIVDocumentFile::ReadHeader(path, header);  // A damaged file may still tell whose it is.
}

HRESULT KIVDocumentFile::Read(const KIVUnicodeString& path, KIVDocument& document,
                              ReadAhead* ahead) try {
  // The content is moved out, since loading takes the blocks from its queue: it serves one Read
  // and no second.
  auto content = ahead ? std::move(ahead->m_content) : nullptr;
  if (!content || !content->IsWhatLiesAt(path)) {
    content = std::make_unique<ReadAhead::Content>(path);
  }
  // The numbers and the sighting change only after the rows have loaded. A throw leaves both as
  // they were.
  m_state->numbers = KIVLoadRows(content->head, content->blocks, document.State());
  m_state->Remember(content->seen);
  return S_OK;
} catch (const KIVFileFailure& failure) {
  return Report(failure, path);
}

HRESULT KIVDocumentFile::Save(KIVDocument& document, const KIVUnicodeString& path,
                              OtherFile otherFile) {
  KIVReadAheadScope::EndRun();
  const std::string file = KIVToPath(path);
  KIVFileSighting seen = m_state->SightingFor(file);
  try {
    Write(document, file, otherFile == OtherFile::Replace, seen, m_state->numbers);
  } catch (const KIVFileFailure& failure) {
    // `seen` is a copy, and after a failure only its list of failed saves is taken over.
    // IsChangedByOther needs it so as not to count one of those saves, found in the file, as
    // somebody else's.
    m_state->latest.failed = std::move(seen.failed);
    return Report(failure, path);
  }
  m_state->Remember(seen);
  // Only after a successful write do the changes stop counting as unsaved. After a failure they
  // are still listed for the next save.
  KIVMarkRowsSaved(document.State());
  return S_OK;
}

bool KIVDocumentFile::IsChangedByOther(const KIVUnicodeString& path) const try {
  const std::string file = KIVToPath(path);
  const KIVFileSighting seen = m_state->SightingFor(file);
  const auto present = KIVFileIdentity::Of(file);
  // A missing file or an unchanged identity settles the question without opening the file.
  if (!present || present == seen.identity) return false;
  const std::int64_t save = KIVPeekAtFile(file).document.save;
  // A new identity alone proves nothing: a file that was put back with the same save number, such
  // as 7 where 7 was seen, does not count as changed.
  return save != seen.save && std::ranges::count(seen.failed, save) == 0;
} catch (const KIVFileFailure&) {
  return true;
}

HRESULT KIVDocumentFile::SaveCopy(KIVDocument& document, const KIVUnicodeString& path) try {
  KIVReadAheadScope::EndRun();
  // An empty state stands in for the document's own and is thrown away. The rows are not marked as
  // saved either, so the next Save still finds its changes.
  State unrelated;
  Write(document, KIVToPath(path), true, unrelated.latest, unrelated.numbers);
  return S_OK;
} catch (const KIVFileFailure& failure) {
  return Report(failure, path);
}

// This also drops the pointed numbers and the paths of earlier saves.
void KIVDocumentFile::Forget() { *m_state = {}; }
