#include "platform/document/file/KIVSqlite.h"

#include <sqlite3.h>

#include <new>

#include "platform/document/file/KIVFileSystem.h"
#include "platform/system/KIVMemoryReserve.h"
#include "platform/system/KIVPlainLocale.h"

namespace {

/// How long to wait for another process that is reading or saving the same file.
constexpr int kBusyMilliseconds = 10000;

sqlite3_mem_methods plainMemory;

void* Allocate(int size) {
  void* memory = nullptr;
  while (!(memory = plainMemory.xMalloc(size)) && KIVMemoryReserve::Give()) {
  }
  return memory;
}

void* Reallocate(void* old, int size) {
  void* memory = nullptr;
  while (!(memory = plainMemory.xRealloc(old, size)) && KIVMemoryReserve::Give()) {
  }
  return memory;
}

/// Lets SQLite have the reserve of a step, as all else that asks for memory.
void ShareReserve() {
  sqlite3_config(SQLITE_CONFIG_GETMALLOC, &plainMemory);
  sqlite3_mem_methods memory = plainMemory;
  memory.xMalloc = Allocate;
  memory.xRealloc = Reallocate;
  sqlite3_config(SQLITE_CONFIG_MALLOC, &memory);
}

/// Sets SQLite up, before its first use. When the program has used SQLite earlier, its settings
/// stay.
void PrepareSqlite() {
  static const bool isPrepared = [] {
    // Otherwise SQLite counts all its memory under one lock, and threads that read files wait for
    // each other at each allocation.
    sqlite3_config(SQLITE_CONFIG_MEMSTATUS, 0);
    // Otherwise SQLite takes memory for 20 pages at each open, which most parts don't fill, and
    // each close gives that back to the system.
    sqlite3_config(SQLITE_CONFIG_PAGECACHE, nullptr, 0, 0);
    // The program may have chosen one thread, and files are read on several.
    sqlite3_config(SQLITE_CONFIG_SERIALIZED);
    ShareReserve();
    return true;
  }();
  (void)isPrepared;
}

/// The path as a URI, which alone can tell SQLite to do without locks or a journal.
std::string UriFor(const std::string& path, const char* option) {
  std::string uri = "file:";
  for (const char c : path) {
    const bool isSpecial = c == '%' || c == '?' || c == '#';
    uri += isSpecial ? KIVFormatted("%%%02x", c) : std::string(1, c);
  }
  return uri + "?" + option;
}

}  // namespace

bool KIVSqliteError::IsWithoutLocks() const { return code == SQLITE_IOERR_CHECKRESERVEDLOCK; }

bool KIVSqliteDatabase::CanWorkAt(const std::string& fullPath) {
  PrepareSqlite();
  return std::ssize(KIVJournalOf(fullPath)) <= sqlite3_vfs_find(nullptr)->mxPathname;
}

bool KIVSqliteDatabase::CanWorkOnThreads() {
  PrepareSqlite();
  static const bool can = [] {
    if (!sqlite3_threadsafe()) return false;
    // When SQLite is set up for one thread, it gives the same mutex to every caller.
    sqlite3_mutex* const one = sqlite3_mutex_alloc(SQLITE_MUTEX_FAST);
    sqlite3_mutex* const other = sqlite3_mutex_alloc(SQLITE_MUTEX_FAST);
    const bool differ = one != other;
    sqlite3_mutex_free(one);
    sqlite3_mutex_free(other);
    return differ;
  }();
  return can;
}

KIVSqliteDatabase::KIVSqliteDatabase(const std::string& path, Access access)
    : m_handle(nullptr, sqlite3_close) {
  PrepareSqlite();
  // A relative path could be taken for a URI or for ":memory:".
  std::string file = path.starts_with('/') ? path : "./" + path;
  int flags = SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_READWRITE;
  if (access == Access::Alone) {
    file = UriFor(file, "nolock=1");
    flags |= SQLITE_OPEN_URI;
  } else if (access == Access::AsItLies) {
    file = UriFor(file, "immutable=1");
    flags = SQLITE_OPEN_NOMUTEX | SQLITE_OPEN_READONLY | SQLITE_OPEN_URI;
  }
  sqlite3* handle = nullptr;
  const int code = sqlite3_open_v2(file.c_str(), &handle, flags, nullptr);
  m_handle.reset(handle);
  Check(code);
  if (access == Access::Shared) CheckForLocks();
  sqlite3_extended_result_codes(handle, 1);
  sqlite3_busy_timeout(handle, kBusyMilliseconds);
  sqlite3_db_config(handle, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
  sqlite3_db_config(handle, SQLITE_DBCONFIG_ENABLE_TRIGGER, 0, nullptr);
  sqlite3_db_config(handle, SQLITE_DBCONFIG_ENABLE_VIEW, 0, nullptr);
  Execute("PRAGMA cell_size_check = ON");
}

/// Throws when the disk has no locks. There SQLite believes that another program has locked the
/// file, and would wait for that program. But on such a disk alone it also fails to tell whether
/// the file is locked, and so gives the lack of locks away.
void KIVSqliteDatabase::CheckForLocks() {
  sqlite3_file* file = nullptr;
  Check(sqlite3_file_control(m_handle.get(), "main", SQLITE_FCNTL_FILE_POINTER, &file));
  int isLocked = 0;
  const int code = file->pMethods->xCheckReservedLock(file, &isLocked);
  if (code != SQLITE_OK) throw KIVSqliteError{code, "there are no locks"};
}

void KIVSqliteDatabase::Execute(const std::string& sql) {
  Check(sqlite3_exec(m_handle.get(), sql.c_str(), nullptr, nullptr, nullptr));
}

std::int64_t KIVSqliteDatabase::QueryInteger(const std::string& sql) {
  KIVSqliteStatement query(*this, sql);
  std::int64_t value = 0;
  if (query.Step()) query.Read(value);
  return value;
}

void KIVSqliteDatabase::Check(int code) const {
  if (code == SQLITE_OK || code == SQLITE_ROW || code == SQLITE_DONE) return;
  if (code == SQLITE_NOMEM || code == SQLITE_IOERR_NOMEM) throw std::bad_alloc();
  throw KIVSqliteError{code, sqlite3_errmsg(m_handle.get())};
}

KIVSqliteStatement::KIVSqliteStatement(KIVSqliteDatabase& database, const std::string& sql)
    : m_database(database), m_handle(nullptr, sqlite3_finalize) {
  sqlite3_stmt* handle = nullptr;
  database.Check(sqlite3_prepare_v2(database.m_handle.get(), sql.c_str(), -1, &handle, nullptr));
  m_handle.reset(handle);
}

bool KIVSqliteStatement::Step() {
  const int code = sqlite3_step(m_handle.get());
  m_database.Check(code);
  return code == SQLITE_ROW;
}

void KIVSqliteStatement::Reset() { sqlite3_reset(m_handle.get()); }

void KIVSqliteStatement::Bind(int parameter, std::int64_t value) {
  m_database.Check(sqlite3_bind_int64(m_handle.get(), parameter, value));
}

void KIVSqliteStatement::Bind(int parameter, const std::string& value) {
  m_database.Check(sqlite3_bind_text64(m_handle.get(), parameter, value.data(), value.size(),
                                       SQLITE_STATIC, SQLITE_UTF8));
}

void KIVSqliteStatement::Bind(int parameter, const KIVBlob& value) {
  m_database.Check(
      sqlite3_bind_blob64(m_handle.get(), parameter, value.data(), value.size(), SQLITE_STATIC));
}

void KIVSqliteStatement::Get(int column, std::int64_t& value) {
  value = sqlite3_column_int64(m_handle.get(), column);
}

void KIVSqliteStatement::Get(int column, std::string& value) {
  const unsigned char* text = sqlite3_column_text(m_handle.get(), column);
  value.assign(text, text + (text ? sqlite3_column_bytes(m_handle.get(), column) : 0));
}

void KIVSqliteStatement::Get(int column, KIVBlob& value) {
  const auto* bytes =
      static_cast<const unsigned char*>(sqlite3_column_blob(m_handle.get(), column));
  value.assign(bytes, bytes + (bytes ? sqlite3_column_bytes(m_handle.get(), column) : 0));
}
