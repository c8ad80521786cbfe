/*
 * Asks the system for a file's identity, bytes and random numbers, and syncs or deletes files
 * around a save. Reading bytes and drawing numbers throw with the text of errno, while dropping a
 * journal and syncing a folder give up silently.
 */
#include "platform/document/file/KIVFileSystem.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "platform/document/file/KIVFileFailure.h"
#include "platform/system/KIVScratchFile.h"

namespace {

[[noreturn]] void Fail(KIVFileFailure::Reason reason) {
  throw KIVFileFailure{reason, std::strerror(errno)};
}

/// The bytes that SQLite locks to read or write a database.
constexpr KIVOpenFile::Bytes kDatabaseLock{0x40000000, 512};

}  // namespace

std::optional<KIVFileIdentity> KIVFileIdentity::Of(const std::string& path) {
  struct stat status {};
  if (stat(path.c_str(), &status) != 0) return std::nullopt;
  // Unsigned, so that an extreme time wraps instead of overflowing; 2 s and 5 ns give 2000000005.
  const auto nanoseconds =
      static_cast<std::uint64_t>(status.st_mtim.tv_sec) * 1'000'000'000 + status.st_mtim.tv_nsec;
  return KIVFileIdentity{status.st_dev, status.st_ino, status.st_size,
                         static_cast<std::int64_t>(nanoseconds), S_ISREG(status.st_mode)};
}

void KIVDropJournalIf(const std::string& path, const std::function<bool()>& isOutOfDate) {
  const KIVOpenFile file(path, O_RDWR);
  // The question comes last, since its answer holds only while the lock keeps others out.
  if (file < 0 || !file.Lock(kDatabaseLock) || !file.IsAt(path) || !isOutOfDate()) return;
  // First the file must be on the disk: until then, the journal may be needed to mend it.
  if (fsync(file) == 0) unlink(KIVJournalOf(path).c_str());
}

void KIVSyncFolderOf(const std::string& path) {
  const KIVOpenFile folder(std::filesystem::path(path).parent_path(), O_RDONLY | O_DIRECTORY);
  if (folder >= 0) fsync(folder);
}

std::string KIVReadFileBytes(const std::string& path, std::int64_t offset, std::size_t count) {
  // Without O_NONBLOCK, opening a named pipe that has no writer would wait.
  const KIVOpenFile file(path, O_RDONLY | O_NONBLOCK);
  std::string bytes(count, '\0');
  const ssize_t length = file < 0 ? -1 : pread(file, bytes.data(), count, offset);
  if (length < 0) Fail(KIVFileFailure::Unreadable);
  // Near the end fewer bytes come: 16 asked at offset 90 of a 100-byte file give 10.
  bytes.resize(length);
  return bytes;
}

std::int64_t KIVFileRandom() {
  std::int64_t value = 0;
  if (getentropy(&value, sizeof value) != 0) Fail(KIVFileFailure::Unwritable);
  return value;
}
