#include "platform/document/file/KIVFilesAhead.h"

#include <algorithm>
#include <atomic>
#include <exception>

#include "platform/system/KIVFiles.h"
#include "platform/system/KIVThread.h"

namespace {

constexpr std::size_t kMostThreads = 3;
/// How many bytes may wait in memory, of files that were read and not taken yet. Some will never be
/// taken. A larger file is left to the open that needs it.
constexpr std::int64_t kMostBytes = 16 << 20;

/// A file with a journal may need a rollback. That is left to the open that needs the file, since
/// file locks do not keep the threads of one process apart.
bool HasJournal(const std::string& path) {
  return KIVFileIdentity::Of(KIVJournalOf(KIVResolveLinks(path))).has_value();
}

std::optional<KIVFileContent> ReadIfSound(const std::string& path) try {
  const auto identity = KIVFileIdentity::Of(path);
  if (!identity || identity->size > kMostBytes || HasJournal(path)) return std::nullopt;
  KIVFileContent content;
  content.rows = KIVReadFileRows(path, content.seen);
  return content;
} catch (...) {
  return std::nullopt;
}

KIVFileGlance GlanceAt(const std::string& path) try {
  const auto identity = KIVFileIdentity::Of(path);
  if (!identity || HasJournal(path)) return {};
  return {identity, KIVPeekAtFile(path)};
} catch (...) {
  return {};
}

/// Starts at most `most` threads that do `work` beside the present one, and perhaps none.
std::vector<std::thread> StartOthers(std::size_t most, const std::function<void()>& work) {
  const std::size_t processors = std::max(std::thread::hardware_concurrency(), 1u);
  std::vector<std::thread> threads;
  if (!KIVSqliteDatabase::CanWorkOnThreads()) return threads;
  threads.reserve(kMostThreads);
  try {
    while (threads.size() < std::min({processors - 1, kMostThreads, most})) {
      threads.push_back(KIVMakeThread(work));
    }
  } catch (const std::exception&) {
  }
  return threads;
}

std::int64_t SizeOf(const std::optional<KIVFileContent>& content) {
  return content && content->seen.identity ? content->seen.identity->size : 0;
}

}  // namespace

std::vector<KIVFileGlance> KIVGlanceAtFiles(const std::vector<std::string>& paths) {
  constexpr std::size_t kWorthAThread = 8;
  std::vector<KIVFileGlance> glances(paths.size());
  std::atomic<std::size_t> next = 0;
  const auto takeTurns = [&] {
    for (std::size_t i; (i = next++) < paths.size();) glances[i] = GlanceAt(paths[i]);
  };
  std::vector<std::thread> others = StartOthers(paths.size() / kWorthAThread, takeTurns);
  takeTurns();
  for (std::thread& thread : others) thread.join();
  return glances;
}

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
  if (m_threads.empty()) m_threads = StartOthers(kMostThreads, [this] { ReadThem(); });
}

std::optional<KIVFileContent> KIVFilesAhead::Take(const std::string& path) {
  std::unique_lock lock(m_mutex);
  File& file = m_files[path];
  // While another thread reads the file, this one reads the next files, which is faster than to
  // wait.
  while (file.isBeingRead) {
    if (!ReadNext(lock)) m_hasRead.wait(lock);
  }
  m_bytes -= SizeOf(file.content);
  m_hasWork.notify_one();
  return std::exchange(file.content, std::nullopt);
}

void KIVFilesAhead::ReadThem() try {
  std::unique_lock lock(m_mutex);
  while (!m_isEnding) {
    if (!ReadNext(lock)) m_hasWork.wait(lock);
  }
} catch (const std::bad_alloc&) {  // What is left is read when it is taken.
}

/// Reads the next file that is expected. False when there is none, or too much is in memory.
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
