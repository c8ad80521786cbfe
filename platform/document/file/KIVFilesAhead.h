#pragma once

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "platform/document/file/KIVFileDatabase.h"

/// A sound file, and what it was like when it was read.
struct KIVFileContent {
  KIVFileRows rows;
  KIVFileSighting seen;
};

/// What a file tells about its document, and its identity before it was read. There is no head when
/// the file could not be read on a further thread: then the open that needs it reads it.
struct KIVFileGlance {
  std::optional<KIVFileIdentity> identity;
  std::optional<KIVFileHead> head;
};

/// Reads the heads of these files on several threads; gives one glance for each.
std::vector<KIVFileGlance> KIVGlanceAtFiles(const std::vector<std::string>& paths);

/// Reads files on threads of its own, before somebody asks for them. Nothing depends on it: a
/// caller that does not get a file from here reads it itself, and learns then what is wrong with
/// it.
class KIVFilesAhead {
 public:
  KIVFilesAhead() = default;
  KIVFilesAhead(const KIVFilesAhead&) = delete;
  KIVFilesAhead& operator=(const KIVFilesAhead&) = delete;
  /// Waits for the files that are being read.
  ~KIVFilesAhead();

  /// Tells which files are likely to be asked for, in this order, and before those that were
  /// expected earlier.
  void Expect(const std::vector<std::string>& paths);

  /// Gives the content of a file, once. Nothing when no thread has begun to read it, or it could
  /// not be read.
  std::optional<KIVFileContent> Take(const std::string& path);

 private:
  struct File {
    bool isBeingRead = false;
    std::optional<KIVFileContent> content;
  };

  void ReadThem();
  bool ReadNext(std::unique_lock<std::mutex>& lock);

  std::mutex m_mutex;  // For all that follows, but the threads themselves.
  std::condition_variable m_hasWork, m_hasRead;
  std::deque<std::string> m_waiting;
  std::map<std::string, File> m_files;  // Begun or taken. None is read a second time.
  std::int64_t m_bytes = 0;             // Of those read and not yet taken.
  bool m_isEnding = false;
  std::vector<std::thread> m_threads;
};
