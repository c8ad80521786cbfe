#pragma once

#include <filesystem>

/// For its scope, a save into this folder does not wait for the disk. For files that are deleted
/// before a power cut could matter.
class KIVPassingFolder {
 public:
  explicit KIVPassingFolder(std::filesystem::path folder);
  ~KIVPassingFolder();
  KIVPassingFolder(const KIVPassingFolder&) = delete;
  KIVPassingFolder& operator=(const KIVPassingFolder&) = delete;

  /// Whether the file lies directly in such a folder.
  static bool Holds(const std::filesystem::path& file);

 private:
  const std::filesystem::path m_folder;
  const KIVPassingFolder* const m_outer;
};
