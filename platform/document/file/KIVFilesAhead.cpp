#include "platform/document/file/KIVFilesAhead.h"

#include <algorithm>
#include <exception>

#include "platform/system/KIVFiles.h"
#include "platform/system/KIVThread.h"

namespace {

constexpr std::size_t kMostThreads = 3;
/// Of files that nobody has taken yet. Some may never be, so a larger one waits for its reader.
constexpr std::int64_t kMostBytes = 16 << 20;

/// A file with a journal may need a rollback, which is left to the reader who needs the file: the
/// locks of a process do not tell its threads apart.
std::optional<KIVFileContent> ReadIfSound(const std::string& path) try {
  const std::string file = KIVResolveLinks(path);
  const auto identity = KIVFileIdentity::Of(file);
  if (!identity || identity->size > kMostBytes || KIVFileIdentity::Of(KIVJournalOf(file))) {
    return std::nullopt;
  }
  KIVFileContent content;
  content.rows = KIVReadFileRows(path, content.seen);
  return content;
} catch (...) {
  return std::nullopt;
}

std::int64_t SizeOf(const std::optional<KIVFileContent>& content) {
  return content && content->seen.identity ? content->seen.identity->size : 0;
}

}  // namespace

KIVFilesAhead::~KIVFilesAhead() {
  {
    const std::lock_guard lock(m_mutex);
    m_isEnding = true;
  }
  m_hasWork.notify_all();
  for (std::thread& thread : m_threads) thread.join();
}

void KIVFilesAhead::Expect(const std::vector<std::string>& paths) {
  {
    const std::lock_guard lock(m_mutex);
    m_waiting.insert(m_waiting.begin(), paths.begin(), paths.end());
  }
  m_hasWork.notify_all();
  if (m_threads.empty()) StartThreads();
}

std::optional<KIVFileContent> KIVFilesAhead::Take(const std::string& path) {
  std::unique_lock lock(m_mutex);
  File& file = m_files[path];
  // Its reader may have begun just now. To read another one meanwhile is faster than to sleep.
  while (file.isBeingRead) {
    if (!ReadNext(lock)) m_hasRead.wait(lock);
  }
  m_bytes -= SizeOf(file.content);
  m_hasWork.notify_one();
  return std::exchange(file.content, std::nullopt);
}

/// Where there are no further processors or threads, nothing is read ahead.
void KIVFilesAhead::StartThreads() try {
  const std::size_t others = std::max(std::thread::hardware_concurrency(), 1u) - 1;
  while (m_threads.size() < std::min(others, kMostThreads)) {
    m_threads.push_back(KIVMakeThread([this] { ReadThem(); }));
  }
} catch (const std::exception&) {
}

void KIVFilesAhead::ReadThem() {
  std::unique_lock lock(m_mutex);
  while (!m_isEnding) {
    if (!ReadNext(lock)) m_hasWork.wait(lock);
  }
}

/// False when there is nothing to read now.
bool KIVFilesAhead::ReadNext(std::unique_lock<std::mutex>& lock) {
  if (m_waiting.empty() || m_bytes >= kMostBytes) return false;
  const std::string path = std::move(m_waiting.front());
  m_waiting.pop_front();
  const auto [file, isNew] = m_files.try_emplace(path);
  if (!isNew) return true;
  file->second.isBeingRead = true;

  lock.unlock();
  std::optional<KIVFileContent> content = ReadIfSound(path);
  lock.lock();
  m_bytes += SizeOf(content);
  file->second = {false, std::move(content)};
  m_hasRead.notify_one();
  return true;
}
