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

std::string ScratchPath(const std::filesystem::path& target, std::uint64_t number) {
  return target.parent_path() / (".saving-" + std::to_string(number));
}

std::string UsualScratchPath(const std::filesystem::path& target) {
  return ScratchPath(target, std::hash<std::string>()(target.filename()));
}

struct Bytes {
  off_t start, length;
};
/// Far from any that SQLite writes or locks.
constexpr Bytes kScratchLock{off_t{1} << 48, 1};
/// Those that SQLite locks for reading and for writing a database.
constexpr Bytes kDatabaseLock{0x40000000, 512};

/// Until the descriptor is closed or its process ends.
bool Lock(int descriptor, Bytes bytes) {
  struct flock range {};
  range.l_type = F_WRLCK;
  range.l_whence = SEEK_SET;
  range.l_start = bytes.start;
  range.l_len = bytes.length;
  return fcntl(descriptor, F_OFD_SETLK, &range) == 0;
}

bool IsStillAt(int descriptor, const std::string& path) {
  struct stat held {
  }, named{};
  return fstat(descriptor, &held) == 0 && lstat(path.c_str(), &named) == 0 &&
         held.st_dev == named.st_dev && held.st_ino == named.st_ino;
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

void KIVDropJournalIf(const std::string& path, const std::function<bool()>& isOutOfDate) {
  const Descriptor file(path, O_RDWR);
  if (file < 0 || !Lock(file, kDatabaseLock) || !IsStillAt(file, path) || !isOutOfDate()) return;
  // The journal may not go before all that it could mend is on the disk.
  if (fsync(file) == 0) unlink(KIVJournalOf(path).c_str());
}

std::string KIVReadFileBytes(const std::string& path, std::int64_t offset, std::size_t count) {
  const Descriptor file(path, O_RDONLY | O_NONBLOCK);
  std::string bytes(count, '\0');
  const ssize_t length = file < 0 ? -1 : pread(file, bytes.data(), count, offset);
  if (length < 0) Fail(KIVFileFailure::Unreadable);
  bytes.resize(length);
  return bytes;
}

void KIVScratchFile::RemoveAbandoned(const std::string& target) {
  const std::string path = UsualScratchPath(target);
  const Descriptor file(path, O_WRONLY | O_NOFOLLOW | O_NONBLOCK);
  if (file >= 0 && Lock(file, kScratchLock) && IsStillAt(file, path)) unlink(path.c_str());
}

KIVScratchFile::KIVScratchFile(const std::string& target, Readers readers) : m_target(target) {
  if (Create(UsualScratchPath(target), readers)) return;
  if (!Create(ScratchPath(target, KIVFileRandom()), readers)) Fail(KIVFileFailure::Unwritable);
}

bool KIVScratchFile::Create(const std::string& path, Readers readers) {
  const mode_t mode = readers == Readers::Owner ? 0600 : 0666;
  m_descriptor = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
  if (m_descriptor < 0) return false;
  // Until it is locked it looks abandoned. Where there are no locks, nobody removes it.
  const bool isTaken = Lock(m_descriptor, kScratchLock) ? !IsStillAt(m_descriptor, path)
                                                        : errno == EAGAIN || errno == EACCES;
  if (isTaken) close(m_descriptor);
  m_path = path;
  return !isTaken;
}

KIVScratchFile::~KIVScratchFile() {
  if (!m_path.empty()) {
    unlink(KIVJournalOf(m_path).c_str());
    unlink(m_path.c_str());
  }
  close(m_descriptor);
}

void KIVScratchFile::ReplaceTarget() {
  if (struct stat old{}; stat(m_target.c_str(), &old) == 0) {
    // Only the superuser can give a file away; anybody may keep a group that he belongs to.
    [[maybe_unused]] const bool kept = fchown(m_descriptor, old.st_uid, old.st_gid) == 0 ||
                                       fchown(m_descriptor, -1, old.st_gid) == 0;
    fchmod(m_descriptor, old.st_mode & 0777);
  }
  if (std::rename(m_path.c_str(), m_target.c_str()) != 0) Fail(KIVFileFailure::Unwritable);
  m_path.clear();
  SyncFolderOf(m_target);
}

void KIVScratchFile::BecomeTarget() {
  if (renameat2(AT_FDCWD, m_path.c_str(), AT_FDCWD, m_target.c_str(), RENAME_NOREPLACE) == 0) {
    m_path.clear();
    SyncFolderOf(m_target);
  } else if (KIVFileIdentity::Of(m_target)) {
    Fail(KIVFileFailure::SavedByOther);
  } else {
    ReplaceTarget();  // a file system that knows only the plain rename
  }
}

std::int64_t KIVFileRandom() {
  std::int64_t value = 0;
  if (getentropy(&value, sizeof value) != 0) Fail(KIVFileFailure::Unwritable);
  return value;
}
