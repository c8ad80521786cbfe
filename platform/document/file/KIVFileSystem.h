#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

// What reading and saving need from the operating system. Failures are thrown as KIVFileFailure.

/// Changes whenever a file is written or another one takes its place.
struct KIVFileIdentity {
  std::uint64_t device = 0, inode = 0;
  std::int64_t size = 0, written = 0;
  bool regular = false;

  /// Nothing when there is no such file.
  static std::optional<KIVFileIdentity> Of(const std::string& path);
  bool operator==(const KIVFileIdentity&) const = default;
};

/// The path with its symbolic links followed, as far as it exists.
std::string KIVResolveLinks(const std::string& path);

/// Where SQLite keeps the rollback journal of a file, given its resolved path.
inline std::string KIVJournalOf(const std::string& path) { return path + "-journal"; }

/// Deletes the journal of a file when `isOutOfDate` says so, which is asked while nobody else reads
/// or saves the file. Where somebody does, and without the right to write, nothing happens.
void KIVDropJournalIf(const std::string& path, const std::function<bool()>& isOutOfDate);

/// At most `count` bytes from `offset` on.
std::string KIVReadFileBytes(const std::string& path, std::int64_t offset, std::size_t count);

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

  /// Takes the place and the access rights of the target, in one step.
  void ReplaceTarget();
  /// Takes the target's name, which must be free; fails when somebody else was faster.
  void BecomeTarget();

 private:
  bool Create(const std::string& path, Readers readers);

  const std::string m_target;
  std::string m_path;     // Empty once it is the target.
  int m_descriptor = -1;  // Holds the lock.
};

/// From the system's source of randomness, so that forked processes differ.
std::int64_t KIVFileRandom();
