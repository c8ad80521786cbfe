#pragma once

#include <memory>

class KIVFilesAhead;

/// For a walk that is about to load all documents below something. While such a scope lives, a
/// document that follows its first link has further threads read the files of the other documents
/// that it waits for. The loads and their order stay the same, and take less time.
class KIVReadAheadScope {
 public:
  KIVReadAheadScope();
  KIVReadAheadScope(const KIVReadAheadScope&) = delete;
  KIVReadAheadScope& operator=(const KIVReadAheadScope&) = delete;

  /// For the document library: where the files are read. Null outside of such a walk.
  static std::shared_ptr<KIVFilesAhead> Files();

  /// For the document library: a link of this holder is followed outside of any such walk. After
  /// several links of one holder, its others are likely to be followed too, so a scope begins that
  /// lasts until EndRun.
  static void NoteSingle(const void* holder);
  /// To be called before a file is written, since the locks of a process do not tell its threads
  /// apart; and when the holder closes.
  static void EndRun();
  static void EndRunOf(const void* holder);

 private:
  std::shared_ptr<KIVFilesAhead> m_files;  // Shared by the scopes within this one.
};
