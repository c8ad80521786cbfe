#include "platform/document/KIVOmbAutoSaveManager.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "platform/document/KIVDocumentErrors.h"
#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVMarshalArchive.h"
#include "platform/system/KIVScratchFile.h"
#include "platform/system/KIVSessionState.h"

// The log is a heading and then one frame for each record: its length, its sum, its archive. A
// crash can tear the last frame only, and its sum tells.

namespace {

constexpr std::string_view kHeading = "KIV auto-save log 1\n";

struct Frame {
  std::uint32_t length;
  std::uint32_t sum;
};

std::uint32_t SumOf(std::string_view bytes) {
  std::uint32_t sum = 0x811C9DC5;
  for (const unsigned char byte : bytes) sum = (sum ^ byte) * 0x01000193;
  return sum;
}

struct AutoSave {
  KIVOmbAutoSaveManager manager;
  std::filesystem::path path;
  KIVOpenFile file;
  off_t size = 0;  // Of the heading and the whole frames.
  bool isReplaying = false;

  ~AutoSave() { Discard(); }

  void Discard() {
    if (file < 0) return;
    unlink(path.c_str());  // while it is still locked: the next session makes one of its own
    GiveUp();
  }

  void GiveUp() { file = KIVOpenFile(); }

  /// Appends bytes to the log. After a failure the log is as it was.
  bool Append(std::string_view bytes) {
    if (pwrite(file, bytes.data(), bytes.size(), size) != std::ssize(bytes) ||
        fdatasync(file) != 0) {
      [[maybe_unused]] const int ignored = ftruncate(file, size);
      return false;
    }
    size += std::ssize(bytes);
    return true;
  }
};

/// Deletes the log when the program exits without ending its session: that is no crash.
const struct DiscardAtExit {
  ~DiscardAtExit() {
    if (AutoSave* const autoSave = KIVExistingSessionState<AutoSave>()) autoSave->Discard();
  }
} discardAtExit;

/// Takes the undamaged frames off the start of `frames`, a part of the log, and gives the bytes of
/// the undo record in each.
std::vector<std::string_view> TakeArchives(std::string_view& frames) {
  std::vector<std::string_view> archives;
  for (Frame frame{}; frames.size() >= sizeof frame;) {
    std::memcpy(&frame, frames.data(), sizeof frame);
    const std::string_view archive = frames.substr(sizeof frame, frame.length);
    if (archive.size() != frame.length || SumOf(archive) != frame.sum) break;
    archives.push_back(archive);
    frames.remove_prefix(sizeof frame + archive.size());
  }
  return archives;
}

void Replay(std::string_view bytes) {
  KIVMarshalArchive archive(KIVBytesOf(bytes));
  const KIVSpecModification_var record(archive.ReadRecord());
  if (!record) return;
  KIVSetSpec touched;
  record->mRefuse(touched);  // Undone first: a record can only redo what it has undone.
  record->mRedo(0, touched);
}

}  // namespace

KIVOmbAutoSaveManager* KIVOmbAutoSaveManager::GetAutoSaveManager() {
  return KIVAutoSaveRunning() ? &KIVSessionState<AutoSave>().manager : nullptr;
}

int KIVOmbAutoSaveManager::KIVAutoSaveRunning() { return KIVSessionState<AutoSave>().file >= 0; }

int KIVOmbAutoSaveManager::KIVWarmStartRunning() { return KIVSessionState<AutoSave>().isReplaying; }

void KIVOmbAutoSaveManager::Start(const KIVUnicodeString& logPath) {
  AutoSave& autoSave = KIVSessionState<AutoSave>();
  if (autoSave.file >= 0) return;
  std::error_code error;
  autoSave.path = std::filesystem::absolute(KIVToPath(logPath), error);
  autoSave.file = KIVOpenFile(autoSave.path, O_RDWR | O_CREAT, 0600);
  if (autoSave.file < 0) return;
  const bool isAnothers = flock(autoSave.file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
  // Gives up only when another session has the lock, since auto-save also works on a disk without
  // locks.
  if (isAnothers) return autoSave.GiveUp();
  if (struct stat held{}; fstat(autoSave.file, &held) == 0 && held.st_nlink == 0) {
    autoSave.GiveUp();
    return Start(logPath);  // The other session has just ended, and has deleted its log.
  }
  const std::string log = KIVReadFile(autoSave.path).value_or("");
  const bool hasHeading = log.starts_with(kHeading);
  // A file with another content is no log, and is left alone.
  if (!hasHeading && !kHeading.starts_with(log)) return autoSave.GiveUp();

  std::string_view rest = std::string_view(log).substr(hasHeading ? kHeading.size() : log.size());
  const std::vector<std::string_view> archives = TakeArchives(rest);
  autoSave.size = hasHeading ? std::ssize(log) - std::ssize(rest) : 0;
  if (ftruncate(autoSave.file, autoSave.size) != 0 || (!hasHeading && !autoSave.Append(kHeading))) {
    return autoSave.GiveUp();
  }

  const KIVScopedValue replaying(autoSave.isReplaying, true);
  for (const std::string_view archive : archives) {
    (void)kiv_document::Listed(kiv_document::Guarded([&] { Replay(archive); }));
  }
}

HRESULT KIVOmbAutoSaveManager::SaveToLogFile(KIVSpecModification* record, int) {
  if (!record) return E_INVALIDARG;
  AutoSave& autoSave = KIVSessionState<AutoSave>();
  if (!m_active || autoSave.isReplaying) return S_FALSE;

  KIVMarshalArchive archive;
  if (const HRESULT result = archive.WriteRecord(record); FAILED(result)) return result;
  const std::string_view bytes = KIVViewOf(archive.GetBytes());
  const Frame frame{static_cast<std::uint32_t>(bytes.size()), SumOf(bytes)};
  std::string framed(reinterpret_cast<const char*>(&frame), sizeof frame);
  return autoSave.Append(framed += bytes) ? S_OK : E_FAIL;
}
