#include "platform/document/file/KIVFileSystem.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>
#include <filesystem>

#include "platform/document/file/KIVFileFailure.h"

namespace {

[[noreturn]] void Fail(KIVFileFailure::Reason reason) {
  throw KIVFileFailure{reason, std::strerror(errno)};
}

class Descriptor {
 public:
  Descriptor(const std::string& path, int flags, mode_t mode = 0)
      : m_number(open(path.c_str(), flags | O_CLOEXEC, mode)) {}
  ~Descriptor() {
    if (m_number >= 0) close(m_number);
  }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;

  operator int() const { return m_number; }

 private:
  int m_number;
};

/// Makes a new name outlast a power cut, where the file system offers that.
void SyncFolderOf(const std::string& path) {
  const Descriptor folder(std::filesystem::path(path).parent_path(), O_RDONLY | O_DIRECTORY);
  if (folder >= 0) fsync(folder);
}

}  // namespace

std::optional<KIVFileIdentity> KIVFileIdentity::Of(const std::string& path) {
  struct stat status {};
  if (stat(path.c_str(), &status) != 0) return std::nullopt;
  const auto nanoseconds =
      static_cast<std::uint64_t>(status.st_mtim.tv_sec) * 1'000'000'000 + status.st_mtim.tv_nsec;
  return KIVFileIdentity{status.st_dev, status.st_ino, status.st_size,
                         static_cast<std::int64_t>(nanoseconds), S_ISREG(status.st_mode)};
}

std::string KIVResolveLinks(const std::string& path) {
  std::error_code error;
  const auto resolved =
      std::filesystem::weakly_canonical(std::filesystem::absolute(path, error), error);
  return error ? path : resolved.string();
}

std::string KIVReadFileBytes(const std::string& path, std::int64_t offset, std::size_t count) {
  const Descriptor file(path, O_RDONLY | O_NONBLOCK);
  std::string bytes(count, '\0');
  const ssize_t length = file < 0 ? -1 : pread(file, bytes.data(), count, offset);
  if (length < 0) Fail(KIVFileFailure::Unreadable);
  bytes.resize(length);
  return bytes;
}

KIVScratchFile::KIVScratchFile(const std::string& folder, Readers readers)
    : m_path(folder + "/.saving-" + std::to_string(static_cast<std::uint64_t>(KIVFileRandom()))) {
  const mode_t mode = readers == Readers::Owner ? 0600 : 0666;
  if (Descriptor(m_path, O_WRONLY | O_CREAT | O_EXCL, mode) < 0) Fail(KIVFileFailure::Unwritable);
}

KIVScratchFile::~KIVScratchFile() {
  unlink(KIVJournalOf(m_path).c_str());
  unlink(m_path.c_str());
}

void KIVScratchFile::Replace(const std::string& target) {
  if (struct stat old{}; stat(target.c_str(), &old) == 0) {
    // Only the superuser can give a file away; anybody may keep a group that he belongs to.
    [[maybe_unused]] const bool kept = chown(m_path.c_str(), old.st_uid, old.st_gid) == 0 ||
                                       chown(m_path.c_str(), -1, old.st_gid) == 0;
    chmod(m_path.c_str(), old.st_mode & 0777);
  }
  if (std::rename(m_path.c_str(), target.c_str()) != 0) Fail(KIVFileFailure::Unwritable);
  SyncFolderOf(target);
}

void KIVScratchFile::Become(const std::string& target) {
  if (renameat2(AT_FDCWD, m_path.c_str(), AT_FDCWD, target.c_str(), RENAME_NOREPLACE) == 0) {
    SyncFolderOf(target);
  } else if (KIVFileIdentity::Of(target)) {
    Fail(KIVFileFailure::SavedByOther);
  } else {
    Replace(target);  // a file system that knows only the plain rename
  }
}

std::int64_t KIVFileRandom() {
  std::int64_t value = 0;
  if (getentropy(&value, sizeof value) != 0) Fail(KIVFileFailure::Unwritable);
  return value;
}
