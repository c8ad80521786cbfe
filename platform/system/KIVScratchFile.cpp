#include "platform/system/KIVScratchFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <system_error>
#include <utility>

namespace {

/// The byte that is locked while a scratch file is in use. It lies far from those that a database
/// locks.
constexpr KIVOpenFile::Bytes kLockOfUser{off_t{1} << 48, 1};

[[noreturn]] void Fail(const char* what) {
  throw std::system_error(errno, std::generic_category(), what);
}

/// Opens a file, but never as one of the three standard files. A program may have closed these and
/// still write messages to them, which would end up in our file.
int OpenBehindStandardFiles(const char* path, int flags, mode_t mode) {
  const int number = open(path, flags, mode);
  if (number < 0 || number > STDERR_FILENO) return number;
  const int later = fcntl(number, F_DUPFD_CLOEXEC, STDERR_FILENO + 1);
  close(number);
  return later;
}

std::string PathFor(const std::filesystem::path& target, std::uint64_t attempt = 0) {
  const std::uint64_t number = std::hash<std::string>()(target.filename()) + attempt;
  return target.parent_path() / (".saving-" + std::to_string(number));
}

struct flock WriteLock(KIVOpenFile::Bytes bytes) {
  struct flock lock {};
  lock.l_type = F_WRLCK;
  lock.l_whence = SEEK_SET;
  lock.l_start = bytes.start;
  lock.l_len = bytes.length;
  return lock;
}

}  // namespace

KIVOpenFile::KIVOpenFile(const std::string& path, int flags, mode_t mode)
    : m_number(OpenBehindStandardFiles(path.c_str(), flags | O_CLOEXEC, mode)) {}

KIVOpenFile::~KIVOpenFile() {
  if (m_number >= 0) close(m_number);
}

KIVOpenFile::KIVOpenFile(KIVOpenFile&& other) noexcept
    : m_number(std::exchange(other.m_number, -1)) {}

KIVOpenFile& KIVOpenFile::operator=(KIVOpenFile&& other) noexcept {
  std::swap(m_number, other.m_number);
  return *this;
}

bool KIVOpenFile::Lock(Bytes bytes) const {
  struct flock lock = WriteLock(bytes);
  return fcntl(m_number, F_OFD_SETLK, &lock) == 0;
}

bool KIVOpenFile::IsLockedByOther(Bytes bytes) const {
  struct flock lock = WriteLock(bytes);  // fcntl puts the lock of the other process here
  return fcntl(m_number, F_OFD_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

bool KIVOpenFile::IsAt(const std::string& path) const {
  struct stat held {
  }, named{};
  return fstat(m_number, &held) == 0 && lstat(path.c_str(), &named) == 0 &&
         held.st_dev == named.st_dev && held.st_ino == named.st_ino;
}

void KIVOpenFile::WriteSoon(std::string_view bytes) const {
  while (!bytes.empty()) {
    const ssize_t count = write(m_number, bytes.data(), bytes.size());
    if (count < 0 && errno != EINTR) Fail("the file cannot be written");
    if (count > 0) bytes.remove_prefix(count);
  }
}

void KIVOpenFile::Write(std::string_view bytes) const {
  WriteSoon(bytes);
  const bool isStored = fsync(m_number) == 0 || errno == EINVAL || errno == EROFS;
  if (!isStored) Fail("the file cannot be written");  // the two others mean that it is a device
}

void KIVScratchFile::RemoveAbandoned(const std::string& target) {
  const std::string path = PathFor(target);
  const KIVOpenFile file(path, O_WRONLY | O_NOFOLLOW | O_NONBLOCK);
  if (file >= 0 && file.Lock(kLockOfUser) && file.IsAt(path)) unlink(path.c_str());
}

KIVScratchFile::KIVScratchFile(const std::string& target, Readers readers) : m_target(target) {
  constexpr int kMostLost = 20;
  const mode_t mode = readers == Readers::Owner ? 0600 : 0666;
  int lost = 0;
  for (std::uint64_t attempt = 0; lost < kMostLost; ++attempt) {
    m_path = PathFor(target, attempt);
    m_file = KIVOpenFile(m_path, O_WRONLY | O_CREAT | O_EXCL, mode);
    if (m_file < 0 && errno == EEXIST) continue;
    if (m_file < 0) Fail("no file can be made there");
    // Until the new file is locked it looks abandoned, and another process may lock and remove it:
    // then the next name is tried. Where the file system has no locks, nobody removes it.
    const bool isTaken = !m_file.Lock(kLockOfUser) && m_file.IsLockedByOther(kLockOfUser);
    if (!isTaken && m_file.IsAt(m_path)) return;
    ++lost;
  }
  errno = ENOLCK;
  Fail("each file that is made there is lost at once");
}

KIVScratchFile::~KIVScratchFile() {
  if (!m_path.empty()) unlink(m_path.c_str());
}

void KIVScratchFile::ReplaceTarget() {
  if (struct stat old{}; stat(m_target.c_str(), &old) == 0) {
    // Only the superuser can give a file another owner; any user can give it a group to which he
    // belongs.
    [[maybe_unused]] const bool kept =
        fchown(m_file, old.st_uid, old.st_gid) == 0 || fchown(m_file, -1, old.st_gid) == 0;
    fchmod(m_file, old.st_mode & 0777);
  }
  if (std::rename(m_path.c_str(), m_target.c_str()) != 0) Fail("the file cannot be replaced");
  m_path.clear();
}

bool KIVScratchFile::BecomeTarget() {
  if (renameat2(AT_FDCWD, m_path.c_str(), AT_FDCWD, m_target.c_str(), RENAME_NOREPLACE) == 0) {
    m_path.clear();
    return true;
  }
  if (struct stat other{}; lstat(m_target.c_str(), &other) == 0) return false;
  ReplaceTarget();  // for a file system without RENAME_NOREPLACE
  return true;
}
