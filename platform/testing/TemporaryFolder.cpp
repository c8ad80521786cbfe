/*
 * Makes a uniquely named folder for a test and deletes it at the end of the scope, and changes the
 * working folder for a scope. Constructors throw on failure, while the destructors ignore errors,
 * as an exception that left them would end the program.
 */
#include "platform/testing/TemporaryFolder.h"

#include <cerrno>
#include <cstdlib>
#include <fstream>

namespace fs = std::filesystem;

namespace {

/// Tests take write access away, which would keep the content from being deleted.
void MakeWritable(const fs::path& folder) {
  std::error_code ignored;
  // Comes before the loop, since a folder without these rights cannot be listed.
  fs::permissions(folder, fs::perms::owner_all, fs::perm_options::add, ignored);
  for (const fs::directory_entry& entry : fs::directory_iterator(folder, ignored)) {
    // is_directory follows links, so links are ruled out first. Otherwise folders outside the tree
    // would have their rights changed.
    if (!entry.is_symlink(ignored) && entry.is_directory(ignored)) MakeWritable(entry.path());
  }
}

}  // namespace

TemporaryFolder::TemporaryFolder() {
  std::string name = (fs::temp_directory_path() / "kiv-test-XXXXXX").string();
  // Replaces the X characters in `name` itself, which therefore holds the real path afterwards.
  if (!mkdtemp(name.data())) throw std::system_error(errno, std::generic_category(), name);
  m_path = fs::canonical(name);
}

TemporaryFolder::~TemporaryFolder() {
  MakeWritable(m_path);
  std::error_code ignored;
  fs::remove_all(m_path, ignored);
}

KIVUnicodeString TemporaryFolder::File(const std::string& name) const {
  const fs::path file = m_path / name;
  fs::create_directories(file.parent_path());
  return file.c_str();
}

KIVUnicodeString TemporaryFolder::Write(const std::string& name, const std::string& content) const {
  const KIVUnicodeString file = File(name);
  // The temporary stream closes at the end of this statement, so the file is written out before
  // its path is returned.
  std::ofstream(file.ConvertToChar(), std::ios::binary) << content;
  return file;
}

std::string TemporaryFolder::Read(const std::string& name) const {
  std::ifstream file(m_path / name, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

bool TemporaryFolder::Has(const std::string& name) const { return fs::exists(m_path / name); }

ScopedWorkingFolder::ScopedWorkingFolder(const fs::path& folder) : m_before(fs::current_path()) {
  fs::current_path(folder);
}

ScopedWorkingFolder::~ScopedWorkingFolder() {
  std::error_code ignored;
  fs::current_path(m_before, ignored);
}
