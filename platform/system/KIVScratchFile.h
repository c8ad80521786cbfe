#pragma once

#include <sys/types.h>

#include <string>
#include <string_view>

// How a file is replaced without a moment in which it is not whole. Failures are thrown as
// std::system_error.

/// A file as the operating system has it open, until the end of the scope.
class KIVOpenFile {
 public:
  struct Bytes {
    off_t start, length;
  };

  KIVOpenFile() = default;
  /// With the arguments of open(). After a failure it is -1.
  KIVOpenFile(const std::string& path, int flags, mode_t mode = 0);
  ~KIVOpenFile();
  KIVOpenFile(KIVOpenFile&& other) noexcept;
  KIVOpenFile& operator=(KIVOpenFile&& other) noexcept;

  operator int() const { return m_number; }

  /// Keeps others from locking these bytes until it is closed or its process ends. Fails at once
  /// when somebody has done so, and where the file system grants no locks.
  bool Lock(Bytes bytes) const;
  /// False, too, where no locks are granted: then nobody has one.
  bool IsLockedByOther(Bytes bytes) const;
  /// Whether the path still names this file.
  bool IsAt(const std::string& path) const;
  /// Returns when the bytes are on the disk.
  void Write(std::string_view bytes) const;
  /// Leaves it to the system when they get there.
  void WriteSoon(std::string_view bytes) const;

 private:
  int m_number = -1;
};

/// An empty file beside a target, deleted at the end of the scope unless it was given another name.
/// Its name follows from the target's where that one is free, and it is locked while in use: so
/// one that a killed process has left is found without a search, and told from a live one.
class KIVScratchFile {
 public:
  enum class Readers { Owner, AsUsual };

  /// Deletes what a killed process has left beside this target.
  static void RemoveAbandoned(const std::string& target);

  KIVScratchFile(const std::string& target, Readers readers);
  ~KIVScratchFile();
  KIVScratchFile(const KIVScratchFile&) = delete;
  KIVScratchFile& operator=(const KIVScratchFile&) = delete;

  const std::string& Path() const { return m_path; }

  const KIVOpenFile& File() const { return m_file; }
  void Write(std::string_view bytes) { m_file.Write(bytes); }

  /// Takes the place and the access rights of the target, in one step. A power cut soon after may
  /// bring the earlier file back, whole.
  void ReplaceTarget();
  /// Takes the target's name; false when that is not free.
  [[nodiscard]] bool BecomeTarget();

 private:
  const std::string m_target;
  std::string m_path;  // Empty once it is the target.
  KIVOpenFile m_file;  // Holds the lock.
};
