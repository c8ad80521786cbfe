#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

struct sqlite3;
struct sqlite3_stmt;

using KIVBlob = std::vector<unsigned char>;

/// Thrown by every failing call below, but for a lack of memory, which is a std::bad_alloc.
struct KIVSqliteError {
  int code;  ///< extended result code
  std::string message;

  int Primary() const { return code & 0xFF; }
  /// Whether the call failed because the disk of the file has no locks.
  bool IsWithoutLocks() const;
};

/// A connection to a database file. It runs nothing that the file itself defines, such as triggers.
/// Closing it takes back an open transaction and gives up its locks.
class KIVSqliteDatabase {
 public:
  /// Whether SQLite can open a file at this path. It takes shorter paths than the system does.
  static bool CanWorkAt(const std::string& fullPath);
  /// Whether several threads may use SQLite. False when the program brings an SQLite for one thread
  /// alone, or has set it up so.
  static bool CanWorkOnThreads();

  enum class Access {
    Shared,   ///< Locks keep others away, and the journal of an interrupted save is rolled back.
    Alone,    ///< The same for a file that nobody else knows, which needs no locks.
    AsItLies  ///< For reading, without a lock and without a look at a journal.
  };

  /// Opens an existing file, for writing when that is allowed. Shared fails at once where there are
  /// no locks.
  explicit KIVSqliteDatabase(const std::string& path, Access access = Access::Shared);

  /// Runs statements whose results are of no interest.
  void Execute(const std::string& sql);
  /// The first column of the first row.
  std::int64_t QueryInteger(const std::string& sql);

 private:
  friend class KIVSqliteStatement;
  void Check(int code) const;
  void CheckForLocks();

  std::unique_ptr<sqlite3, int (*)(sqlite3*)> m_handle;
};

class KIVSqliteStatement {
 public:
  KIVSqliteStatement(KIVSqliteDatabase& database, const std::string& sql);

  /// Resets the statement and gives it these parameters. Texts and blobs must live until the last
  /// Step.
  template <class... Values>
  KIVSqliteStatement& With(const Values&... values) {
    Reset();
    int parameter = 0;
    (Bind(++parameter, values), ...);
    return *this;
  }

  /// False when there is no further row.
  bool Step();

  /// The columns of the present row, from the first on.
  template <class... Values>
  void Read(Values&... values) {
    int column = 0;
    (Get(column++, values), ...);
  }

 private:
  void Reset();
  void Bind(int parameter, std::int64_t value);
  void Bind(int parameter, const std::string& value);
  void Bind(int parameter, const KIVBlob& value);
  void Get(int column, std::int64_t& value);
  void Get(int column, std::string& value);
  void Get(int column, KIVBlob& value);

  KIVSqliteDatabase& m_database;
  std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> m_handle;
};
