#pragma once

#include <filesystem>

/// While such an object lives, a save into this folder does not wait until the file is on the disk.
/// For files that are soon deleted, so that a power cut does no harm.
class KIVPassingFolder {
 public:
  explicit KIVPassingFolder(std::filesystem::path folder);
  ~KIVPassingFolder();
  KIVPassingFolder(const KIVPassingFolder&) = delete;
  KIVPassingFolder& operator=(const KIVPassingFolder&) = delete;

  /// Whether the file lies directly in the folder of a KIVPassingFolder that lives.
  static bool Holds(const std::filesystem::path& file);

 private:
  const std::filesystem::path m_folder;
  const KIVPassingFolder* const m_outer;
};
