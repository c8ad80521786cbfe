#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>

// What reading and saving need from the operating system. Failures are thrown as KIVFileFailure.

/// Tells one state of a file from another: it changes whenever the file is written, or another file
/// takes its place.
struct KIVFileIdentity {
  std::uint64_t device = 0, inode = 0;
  std::int64_t size = 0, written = 0;
  bool regular = false;

  /// Nothing when there is no such file.
  static std::optional<KIVFileIdentity> Of(const std::string& path);
  bool operator==(const KIVFileIdentity&) const = default;
};

/// Where SQLite keeps the rollback journal of a file, given its resolved path.
inline std::string KIVJournalOf(const std::string& path) { return path + "-journal"; }

/// Deletes the journal of a file when `isOutOfDate` says so, which is asked while nobody else reads
/// or saves the file. Where somebody does, and without the right to write, nothing happens.
void KIVDropJournalIf(const std::string& path, const std::function<bool()>& isOutOfDate);

/// Writes the folder to the disk, so that a new file name outlasts a power cut, where the file
/// system offers that.
void KIVSyncFolderOf(const std::string& path);

/// At most `count` bytes from `offset` on.
std::string KIVReadFileBytes(const std::string& path, std::int64_t offset, std::size_t count);

/// From the system's source of randomness, so that forked processes differ.
std::int64_t KIVFileRandom();
