#pragma once

#include <sys/types.h>

#include <string>
#include <string_view>

// How a file is replaced so that it is whole at every moment. Failures are thrown as
// std::system_error.

/// An open file of the operating system, closed at the end of the scope.
class KIVOpenFile {
 public:
  struct Bytes {
    off_t start, length;
  };

  KIVOpenFile() = default;
  /// Opens a file, with the arguments of open(). After a failure the object converts to -1.
  KIVOpenFile(const std::string& path, int flags, mode_t mode = 0);
  ~KIVOpenFile();
  KIVOpenFile(KIVOpenFile&& other) noexcept;
  KIVOpenFile& operator=(KIVOpenFile&& other) noexcept;

  operator int() const { return m_number; }

  /// Locks these bytes against other processes, until the file is closed or this process ends.
  /// False when another process has locked them, and where the file system has no locks.
  bool Lock(Bytes bytes) const;
  /// Whether another process has locked these bytes. False, too, where the file system has no
  /// locks.
  bool IsLockedByOther(Bytes bytes) const;
  /// Whether the path still names this file.
  bool IsAt(const std::string& path) const;
  /// Writes the bytes, and returns when they are on the disk.
  void Write(std::string_view bytes) const;
  /// Writes the bytes, and returns before they are on the disk.
  void WriteSoon(std::string_view bytes) const;

 private:
  int m_number = -1;
};

/// An empty file beside a target, to be written and then to take the target's place. If it hasn't,
/// it is deleted at the end of the scope. Its name is made from that of the target, and it is
/// locked while in use. So a file that a killed process has left behind is found without a search,
/// and told from one in use.
class KIVScratchFile {
 public:
  enum class Readers { Owner, AsUsual };

  /// Deletes the scratch files that killed processes have left beside this target.
  static void RemoveAbandoned(const std::string& target);

  KIVScratchFile(const std::string& target, Readers readers);
  ~KIVScratchFile();
  KIVScratchFile(const KIVScratchFile&) = delete;
  KIVScratchFile& operator=(const KIVScratchFile&) = delete;

  const std::string& Path() const { return m_path; }

  const KIVOpenFile& File() const { return m_file; }
  void Write(std::string_view bytes) { m_file.Write(bytes); }

  /// Replaces the target by this file in one step, and keeps the target's access rights. After a
  /// power cut soon afterwards, the earlier target may be there again, whole.
  void ReplaceTarget();
  /// Renames this file to the target; returns false when there is a file of that name.
  [[nodiscard]] bool BecomeTarget();

 private:
  const std::string m_target;
  std::string m_path;  // Empty once it is the target.
  KIVOpenFile m_file;  // Holds the lock.
};
