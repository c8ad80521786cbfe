#pragma once

#include <memory>

class KIVFilesAhead;

/// For a walk that is about to load all documents below something. While one lives, the first link
/// that a document follows has the files of the others that it waits for read on further threads.
/// The loads and their order stay the same, and take less time.
class KIVReadAheadScope {
 public:
  KIVReadAheadScope();
  KIVReadAheadScope(const KIVReadAheadScope&) = delete;
  KIVReadAheadScope& operator=(const KIVReadAheadScope&) = delete;

  /// For the document library: where the files are read. Null outside of such a walk.
  static std::shared_ptr<KIVFilesAhead> Files();

 private:
  std::shared_ptr<KIVFilesAhead> m_files;  // Shared by the scopes within this one.
};
