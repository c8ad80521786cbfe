#include <sqlite3.h>
#include <unistd.h>

#include <filesystem>
#include <set>
#include <string_view>
#include <system_error>

#include "platform/document/file/KIVFileDatabase.h"
#include "platform/document/file/KIVFileFailure.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVPlainLocale.h"
#include "platform/system/KIVScratchFile.h"

namespace {

using namespace std::string_view_literals;

// Places in the header of an SQLite file.
constexpr std::string_view kMagic = "SQLite format 3\0"sv;
constexpr std::size_t kJournalKindAt = 18, kVersionAt = 60, kApplicationAt = 68, kHeaderSize = 100;

std::uint32_t BigEndianAt(const std::string& bytes, std::size_t at) {
  std::uint32_t value = 0;
  for (const unsigned char byte : bytes.substr(at, 4)) value = value << 8 | byte;
  return value;
}

/// A journal that ends in this mark names another file, which SQLite deletes after the rollback.
/// Ours never do.
void CheckJournal(const std::string& journal) {
  constexpr std::string_view kMark = "\xd9\xd5\x05\xf9\x20\xa1\x63\xd7"sv;
  const auto identity = KIVFileIdentity::Of(journal);
  if (!identity) return;
  KIVRequireOfFile(identity->regular, "the journal is no file");
  if (identity->size < std::ssize(kMark)) return;
  try {
    const std::string end = KIVReadFileBytes(journal, identity->size - kMark.size(), kMark.size());
    KIVRequireOfFile(end != kMark, "the journal is not ours");
  } catch (const KIVFileFailure&) {
    if (KIVFileIdentity::Of(journal) == identity) throw;  // else a save elsewhere has just ended
  }
}

void CheckSchema(KIVSqliteDatabase& database) {
  std::set<std::string> missing{KIVDocumentRow::kSchema, KIVContainerRow::kSchema,
                                KIVPointedRow::kSchema, KIVBlockRow::kSchema};
  KIVSqliteStatement select(database, "SELECT sql FROM sqlite_schema");
  for (std::string sql; select.Step();) {
    select.Read(sql);
    KIVRequireOfFile(missing.erase(sql) == 1, "the schema holds something unknown");
  }
  KIVRequireOfFile(missing.empty(), "a table is missing");
}

/// Checks the pages of the database. The sum of the file covers only the rows, and not, for
/// example, the free pages that a later save uses.
void CheckPages(KIVSqliteDatabase& database, std::int64_t fileSize) {
  // When a file was cut short, SQLite notices that whole pages are missing, but not a part of one.
  const std::int64_t pageSize = database.QueryInteger("PRAGMA page_size");
  KIVRequireOfFile(pageSize > 0 && fileSize % pageSize == 0, "the file is truncated");
  KIVSqliteStatement check(database, "PRAGMA quick_check(1)");
  std::string verdict;
  if (check.Step()) check.Read(verdict);
  KIVRequireOfFile(verdict == "ok", verdict.c_str());
}

void Put(KIVBlockQueue& queue, const KIVBlockRow& block) { queue.Put(block); }
void Put(std::vector<KIVBlockRow>& list, const KIVBlockRow& block) { list.push_back(block); }

/// In place of a list of blocks, for a reader that only checks whether they are sound.
struct NoBlocks {};
void Put(NoBlocks&, const KIVBlockRow&) {}

/// Fills `blocks` with those of the file, and answers what they add to its sum.
template <class Blocks>
std::uint64_t ReadBlocks(KIVSqliteDatabase& database, Blocks& blocks) {
  blocks = {};  // There may be some of an attempt that failed.
  std::uint64_t sum = 0;
  KIVSqliteStatement select(database, KIVOnTable<KIVBlockRow>("SELECT * FROM @ ORDER BY no"));
  while (select.Step()) {
    const auto block = KIVReadRow<KIVBlockRow>(select);
    sum += KIVRowHash::Of(block);
    Put(blocks, block);
  }
  return sum;
}

/// The whole content of a file of this size, which has to be sound.
template <class Blocks>
KIVFileHead ReadSoundRows(KIVSqliteDatabase& database, std::int64_t fileSize, Blocks& blocks) {
  CheckPages(database, fileSize);
  KIVFileHead head{KIVReadDocumentRow(database), KIVReadTable<KIVContainerRow>(database),
                   KIVReadTable<KIVPointedRow>(database)};
  const std::uint64_t sum = KIVRowHash::Of(head) + ReadBlocks(database, blocks);
  KIVRequireOfFile(sum == static_cast<std::uint64_t>(head.document.sum), "the sum is wrong");
  return head;
}

bool IsSoundWithoutJournal(const std::string& file) try {
  KIVSqliteDatabase database(file, KIVSqliteDatabase::Access::AsItLies);
  CheckSchema(database);
  NoBlocks blocks;
  ReadSoundRows(database, KIVFileIdentity::Of(file).value().size, blocks);
  return true;
} catch (const KIVSqliteError&) {
  return false;
} catch (const KIVFileFailure&) {
  return false;
}

using Access = KIVSqliteDatabase::Access;
using Reader = std::function<void(KIVSqliteDatabase&, const KIVFileIdentity&)>;

/// How often a read begins anew because the file has changed. That is rare, but some file servers
/// give a file another identity at each look.
constexpr int kMostAttempts = 10;

[[noreturn]] void FailForItChanges() {
  throw KIVFileFailure{KIVFileFailure::Busy, "the file changes all the time"};
}

void ReadInTransaction(const std::string& file, const Reader& read,
                       Access access = Access::Shared) {
  for (int attempt = 0; attempt < kMostAttempts; ++attempt) {
    const auto identity = KIVFileIdentity::Of(file);
    KIVSqliteDatabase database(file, access);
    database.Execute("BEGIN");
    CheckSchema(database);
    // Reads only if the file that was opened is still the one at this path.
    if (identity && identity == KIVFileIdentity::Of(file)) return read(database, *identity);
  }
  FailForItChanges();
}

/// Reads a file on a disk without locks. When another program writes it meanwhile, its identity
/// changes or, where a network share tells that late, its sum is wrong.
void ReadWithoutLocks(const std::string& file, const Reader& read) {
  for (int attempt = 0; attempt < kMostAttempts; ++attempt) {
    const auto before = KIVFileIdentity::Of(file);
    const auto isUnchanged = [&] { return before == KIVFileIdentity::Of(file); };
    try {
      ReadInTransaction(file, read, Access::AsItLies);
      if (isUnchanged()) return;
    } catch (...) {
      if (isUnchanged()) throw;
    }
  }
  FailForItChanges();
}

/// Reads a copy of the file, which is made in the folder for temporary files. For a file whose
/// journal can be neither rolled back nor deleted where it lies.
void ReadSettledCopy(const std::string& file, const Reader& read) {
  namespace fs = std::filesystem;
  const KIVScratchFile copy(fs::temp_directory_path() / std::to_string(KIVFileRandom()),
                            KIVScratchFile::Readers::Owner);
  const auto take = [](const std::string& from, const std::string& to) {
    fs::copy_file(from, to, fs::copy_options::overwrite_existing);
    fs::permissions(to, fs::perms::owner_read | fs::perms::owner_write);
  };
  take(file, copy.Path());
  if (IsSoundWithoutJournal(copy.Path()))
    return ReadInTransaction(copy.Path(), read, Access::Alone);
  const struct Journal {
    ~Journal() { unlink(path.c_str()); }
    const std::string path;
  } journal{KIVJournalOf(copy.Path())};
  take(KIVJournalOf(file), journal.path);
  ReadInTransaction(copy.Path(), read, Access::Alone);
}

/// Whether the error comes from the system, such as a full disk or a lock, rather than from the
/// content of the file.
bool IsAccessProblem(const KIVSqliteError& error) {
  switch (error.Primary()) {
    case SQLITE_BUSY:
    case SQLITE_CANTOPEN:
    case SQLITE_FULL:
    case SQLITE_PERM:
    case SQLITE_READONLY:
      return true;
    case SQLITE_IOERR:
      return error.code != SQLITE_IOERR_SHORT_READ;
    default:
      return false;
  }
}

/// Calls `read` with the open file: under a lock where the disk has locks, and with a copy of the
/// file when its journal can be neither rolled back nor deleted. `file` must be no symbolic link,
/// since the journal lies beside the file itself.
void TryToReadFile(const std::string& file, const Reader& read) try {
  const KIVPlainLocale plain;  // so that the log has the reasons of failures in English
  KIVCheckFileHeader(file);
  KIVDropOutdatedJournal(file);
  try {
    ReadInTransaction(file, read);
  } catch (const KIVSqliteError& error) {
    const bool hasJournal = KIVFileIdentity::Of(KIVJournalOf(file)).has_value();
    if (hasJournal && IsAccessProblem(error) && error.Primary() != SQLITE_BUSY) {
      return ReadSettledCopy(file, read);
    }
    if (!error.IsWithoutLocks()) throw;
    ReadWithoutLocks(file, read);
  }
} catch (const KIVSqliteError& error) {
  throw KIVFileFailure{error.Primary() == SQLITE_BUSY ? KIVFileFailure::Busy
                       : IsAccessProblem(error)       ? KIVFileFailure::Unreadable
                                                      : KIVFileFailure::Damaged,
                       error.message};
} catch (const std::system_error& error) {
  throw KIVFileFailure{KIVFileFailure::Unreadable, error.what()};
}

/// A read that the system refuses for a moment, as on a network, can look like damage. So a file
/// counts as damaged only when a second attempt says the same.
void ReadFile(const std::string& file, const Reader& read) {
  try {
    return TryToReadFile(file, read);
  } catch (const KIVFileFailure& failure) {
    if (failure.reason != KIVFileFailure::Damaged) throw;
  }
  TryToReadFile(file, read);
}

template <class Blocks>
KIVFileHead ReadRows(const std::string& path, KIVFileSighting& seen, Blocks& blocks) {
  KIVFileHead head;
  const std::string file = KIVResolveLinks(path);
  ReadFile(file, [&](KIVSqliteDatabase& database, const KIVFileIdentity& identity) {
    head = ReadSoundRows(database, identity.size, blocks);
    seen = {file, head.document.save, identity};
  });
  return head;
}

/// The rows of `pointed` with only their UUIDs. The pages of the file were not checked, and damaged
/// ones may lead in a ring: so this ends when it has read more than the file can hold.
std::vector<KIVPointedRow> PeekAtPointed(KIVSqliteDatabase& database, std::int64_t fileSize) {
  constexpr std::int64_t kOtherColumns = 16;  // Bytes; in a sound row, they take more.
  std::vector<KIVPointedRow> rows;
  KIVSqliteStatement select(database, KIVOnTable<KIVPointedRow>("SELECT uuid FROM @"));
  while (fileSize > 0 && select.Step()) {
    select.Read(rows.emplace_back().uuid);
    fileSize -= kOtherColumns + std::ssize(rows.back().uuid);
  }
  return rows;
}

}  // namespace

void KIVCheckFileHeader(const std::string& path) {
  const auto identity = KIVFileIdentity::Of(path);
  if (!identity || !identity->regular) throw KIVFileFailure{KIVFileFailure::Unreadable, "no file"};

  const std::string header = KIVReadFileBytes(path, 0, kHeaderSize);
  if (!header.starts_with(kMagic)) throw KIVFileFailure{KIVFileFailure::Foreign, "no database"};
  KIVRequireOfFile(header.size() == kHeaderSize, "the file is truncated");
  if (BigEndianAt(header, kApplicationAt) != kKIVFileApplicationId) {
    throw KIVFileFailure{KIVFileFailure::Foreign, "database of another application"};
  }
  const auto version = static_cast<std::int32_t>(BigEndianAt(header, kVersionAt));
  if (version > kKIVFileVersion) {
    throw KIVFileFailure{KIVFileFailure::Newer, std::to_string(version)};
  }
  KIVRequireOfFile(version == kKIVFileVersion, "there never was such a version");
  KIVRequireOfFile(header.substr(kJournalKindAt, 2) == "\1\1", "not in rollback-journal mode");
  CheckJournal(KIVJournalOf(path));
}

void KIVDropOutdatedJournal(const std::string& file) {
  if (!KIVFileIdentity::Of(KIVJournalOf(file))) return;
  KIVDropJournalIf(file, [&] { return IsSoundWithoutJournal(file); });
}

KIVDocumentRow KIVReadDocumentRow(KIVSqliteDatabase& database) {
  const auto rows = KIVReadTable<KIVDocumentRow>(database, 2);
  KIVRequireOfFile(rows.size() == 1 && rows[0].no == 1, "not exactly one document");
  return rows[0];
}

KIVFileHead KIVReadFileRows(const std::string& path, KIVFileSighting& seen, KIVBlockQueue& blocks) {
  return ReadRows(path, seen, blocks);
}

KIVFileRows KIVReadFileRows(const std::string& path, KIVFileSighting& seen) {
  std::vector<KIVBlockRow> blocks;
  KIVFileHead head = ReadRows(path, seen, blocks);
  return {std::move(head), std::move(blocks)};
}

KIVFileHead KIVPeekAtFile(const std::string& path) {
  KIVFileHead head;
  const auto read = [&](KIVSqliteDatabase& database, const KIVFileIdentity& identity) {
    head.document = KIVReadDocumentRow(database);
    try {
      head.pointed = PeekAtPointed(database, identity.size);
    } catch (const KIVSqliteError&) {  // A damaged file may still tell whose it is.
    }
  };
  ReadFile(KIVResolveLinks(path), read);
  return head;
}
