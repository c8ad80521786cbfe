#pragma once

#include <filesystem>
#include <string>

#include "platform/system/KIVUnicodeString.h"

/// An empty folder that goes, with all that is in it, at the end of the scope.
class TemporaryFolder {
 public:
  TemporaryFolder();
  ~TemporaryFolder();
  TemporaryFolder(const TemporaryFolder&) = delete;
  TemporaryFolder& operator=(const TemporaryFolder&) = delete;

  const std::filesystem::path& Path() const { return m_path; }
  /// The full path of a file in it; the folders that `name` passes through are made.
  KIVUnicodeString File(const std::string& name) const;
  /// Makes or replaces that file, and gives its full path.
  KIVUnicodeString Write(const std::string& name, const std::string& content) const;
  /// The bytes of that file; empty when there is none.
  std::string Read(const std::string& name) const;
  bool Has(const std::string& name) const;

 private:
  std::filesystem::path m_path;
};

/// Makes a folder the working folder for a scope.
class ScopedWorkingFolder {
 public:
  explicit ScopedWorkingFolder(const std::filesystem::path& folder);
  ~ScopedWorkingFolder();
  ScopedWorkingFolder(const ScopedWorkingFolder&) = delete;
  ScopedWorkingFolder& operator=(const ScopedWorkingFolder&) = delete;

 private:
  std::filesystem::path m_before;
};
