#pragma once

#include <memory>

class KIVFilesAhead;

/// For a walk that is about to load all documents below something. While such a scope lives, and
/// the first link of a document is followed, further threads read the files of the other documents
/// to which it has links. The loads and their order stay the same, and take less time.
class KIVReadAheadScope {
 public:
  KIVReadAheadScope();
  KIVReadAheadScope(const KIVReadAheadScope&) = delete;
  KIVReadAheadScope& operator=(const KIVReadAheadScope&) = delete;

  /// For the document library: the object that reads the files on further threads. Null while no
  /// KIVReadAheadScope lives.
  static std::shared_ptr<KIVFilesAhead> Files();

  /// For the document library: call this when a link is followed while no KIVReadAheadScope lives.
  /// `holder` stands for the document that holds the link. After several links of one document, its
  /// others are likely to be followed too: then a KIVReadAheadScope is made, which lasts until
  /// EndRun.
  static void NoteSingle(const void* holder);
  /// Both end the KIVReadAheadScope that NoteSingle has made; EndRunOf does so only if it was made
  /// for the links of `holder`. Call EndRun before a file is written, since file locks do not keep
  /// the threads of one process apart, and EndRunOf when the holder closes.
  static void EndRun();
  static void EndRunOf(const void* holder);

 private:
  std::shared_ptr<KIVFilesAhead> m_files;  // Shared by the scopes within this one.
};
