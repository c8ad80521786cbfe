#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

#include <algorithm>
#include <climits>
#include <filesystem>
#include <map>
#include <system_error>

#include "platform/document/KIVPassingFolder.h"
#include "platform/document/file/KIVFileDatabase.h"
#include "platform/document/file/KIVFileFailure.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVPlainLocale.h"
#include "platform/system/KIVScratchFile.h"

namespace {

/// Writes rows of one table, and corrects the sum of the file for each.
template <class Row>
class TableWriter {
 public:
  TableWriter(KIVSqliteDatabase& database, std::uint64_t& sum)
      : m_database(database), m_sum(sum), m_insert(database, InsertStatement()) {}

  /// Adds a row, whose number the table must not have yet.
  void Insert(const Row& row) {
    std::apply([&](const auto&... column) { m_insert.With(column...).Step(); }, Row::Columns(row));
    m_sum += KIVRowHash::Of(row);
  }

  void Erase(std::int64_t no) {
    if (!m_erase) {
      m_erase.emplace(m_database, KIVOnTable<Row>("DELETE FROM @ WHERE no = ? RETURNING *"));
    }
    for (m_erase->With(no); m_erase->Step();) m_sum -= KIVRowHash::Of(KIVReadRow<Row>(*m_erase));
  }

  /// Makes these rows the whole table, touching only those that differ.
  void Assign(const std::vector<Row>& rows) {
    std::map<std::int64_t, Row> old;
    for (Row& row : KIVReadTable<Row>(m_database)) old.emplace(row.no, std::move(row));
    for (const Row& row : rows) {
      if (const auto before = old.extract(row.no)) {
        if (Row::Columns(before.mapped()) == Row::Columns(row)) continue;
        Erase(row.no);
      }
      Insert(row);
    }
    for (const auto& gone : old) Erase(gone.first);
  }

 private:
  static std::string InsertStatement() {
    std::string sql = KIVOnTable<Row>("INSERT INTO @ VALUES (?");
    constexpr auto kColumns = std::tuple_size_v<decltype(Row::Columns(std::declval<Row&>()))>;
    for (std::size_t column = 1; column < kColumns; ++column) sql += ", ?";
    return sql + ")";
  }

  KIVSqliteDatabase& m_database;
  std::uint64_t& m_sum;
  KIVSqliteStatement m_insert;
  std::optional<KIVSqliteStatement> m_erase;
};

/// Writes all tables but the blocks, which are written already, and commits the open transaction.
/// `sum` is the sum of the rows that the database holds now.
void Commit(KIVSqliteDatabase& database, const KIVFileHead& head, std::uint64_t sum,
            std::int64_t save) {
  TableWriter<KIVContainerRow>(database, sum).Assign(head.containers);
  TableWriter<KIVPointedRow>(database, sum).Assign(head.pointed);
  TableWriter<KIVDocumentRow> documents(database, sum);
  KIVDocumentRow document = head.document;
  documents.Erase(document.no);
  document.save = save;
  document.sum = static_cast<std::int64_t>(sum + KIVRowHash::Of(document));
  documents.Insert(document);
  database.Execute("COMMIT");
}

/// Writes a new file under a temporary name. It gets its own name when it is complete and on the
/// disk. So it needs no journal, and each block can be written as soon as it is made.
void Fill(const KIVScratchFile& file, bool isLasting, const KIVRowMaker& makeRows,
          std::int64_t save) {
  KIVSqliteDatabase database(file.Path(), KIVSqliteDatabase::Access::Alone);
  database.Execute(isLasting ? "PRAGMA synchronous = FULL" : "PRAGMA synchronous = OFF");
  database.Execute("PRAGMA journal_mode = OFF; BEGIN");
  database.Execute("PRAGMA application_id = " + std::to_string(kKIVFileApplicationId));
  database.Execute("PRAGMA user_version = " + std::to_string(kKIVFileVersion));
  for (const char* schema : {KIVDocumentRow::kSchema, KIVContainerRow::kSchema,
                             KIVPointedRow::kSchema, KIVBlockRow::kSchema}) {
    database.Execute(schema);
  }
  std::uint64_t sum = 0;
  TableWriter<KIVBlockRow> blocks(database, sum);
  const KIVFileHead head = makeRows(KIVBlockChoice::All, [&](const KIVBlockRow& block) {
    if (!block.features.empty()) blocks.Insert(block);
  });
  Commit(database, head, sum, save);
}

/// A document file that is locked against other savers, from the first look at it until the end of
/// the save. The lock ends early when this process opens and closes the file without SQLite, as
/// KIVReadFile does: the system then gives up all locks that the process has on it.
struct LockedFile {
  explicit LockedFile(const std::string& path) : database(path) {
    // EXTRA: a power cut after the save cannot bring the journal back. No spilling: the file is
    // not touched before the commit.
    database.Execute("PRAGMA synchronous = EXTRA; PRAGMA cache_spill = OFF; BEGIN IMMEDIATE");
    document = KIVReadDocumentRow(database);
  }

  KIVSqliteDatabase database;
  KIVDocumentRow document;
};

/// Changes the file in place. Writes nothing before `makeRows` has made all rows, for that may
/// fail.
void Change(LockedFile& file, const KIVRowMaker& makeRows, std::int64_t save) {
  std::vector<KIVBlockRow> changed;
  const KIVFileHead head = makeRows(KIVBlockChoice::Changed,
                                    [&](const KIVBlockRow& block) { changed.push_back(block); });
  std::uint64_t sum = file.document.sum;
  TableWriter<KIVBlockRow> blocks(file.database, sum);
  for (const KIVBlockRow& block : changed) {
    blocks.Erase(block.no);
    if (!block.features.empty()) blocks.Insert(block);
  }
  Commit(file.database, head, sum, save);
}

/// Locks the file at this path. Null when that is no document file, or damaged.
std::unique_ptr<LockedFile> LockIfOurs(const std::string& path) {
  try {
    KIVCheckFileHeader(path);
    KIVDropOutdatedJournal(path);
    return std::make_unique<LockedFile>(path);
  } catch (const KIVFileFailure&) {
    return nullptr;
  } catch (const KIVSqliteError& error) {
    const int code = error.Primary();
    if (code == SQLITE_CORRUPT || code == SQLITE_NOTADB || code == SQLITE_ERROR) return nullptr;
    throw;
  }
}

/// Deletes a journal that belongs to no file of ours: SQLite would roll it back into the new file.
/// The journal of a file of ours was rolled back when the file was locked, unless its save was
/// killed before the journal held anything.
void DropStrayJournal(const std::string& path) {
  const std::string journal = KIVJournalOf(path);
  if (unlink(journal.c_str()) != 0 && KIVFileIdentity::Of(journal)) {
    throw KIVFileFailure{KIVFileFailure::Unwritable, "a stray journal cannot be removed"};
  }
}

/// What lies where a document is going to be saved. Keeps it locked until the end of the save.
struct FormerFile {
  /// `seen` is what the document has last read or written.
  FormerFile(const std::string& file, const KIVFileSighting& seen) {
    const auto before = KIVFileIdentity::Of(file);
    exists = before.has_value();
    if (!exists) return;
    // Checked here, since a new file could take the place of one that the user may not write.
    if (!before->regular || faccessat(AT_FDCWD, file.c_str(), W_OK, AT_EACCESS) != 0) {
      throw KIVFileFailure{KIVFileFailure::Unwritable, "the file is not writable"};
    }
    locked = LockIfOurs(file);
    const auto present = KIVFileIdentity::Of(file);
    if (!locked || !present || before->inode != present->inode) return;  // another file, or damaged

    const std::int64_t save = locked->document.save;
    const bool isUntouched = present == seen.identity;
    const bool isAsSeen = save == seen.save && (isUntouched || file == seen.path);
    isOurs = isAsSeen || std::ranges::count(seen.failed, save) > 0;
    canBeChanged = isAsSeen && isUntouched &&
                   std::filesystem::path(KIVJournalOf(file)).filename().native().size() <= NAME_MAX;
  }

  bool exists = false;
  std::unique_ptr<LockedFile> locked;  ///< Null for no document file, and for a damaged one.
  bool isOurs = false;  ///< The document has read or written it, or tried to, and nobody since.
  bool canBeChanged = false;  ///< In place: only the blocks that differ are written.
};

}  // namespace

void KIVWriteFileRows(const std::string& path, bool mayReplaceOther, KIVFileSighting& seen,
                      const KIVRowMaker& makeRows) try {
  const KIVPlainLocale plain;  // so that the log has the reasons of failures in English
  const std::string file = KIVResolveLinks(path);
  if (!KIVSqliteDatabase::CanWorkAt(file)) {
    throw KIVFileFailure{KIVFileFailure::Unwritable, "the path is too long"};
  }
  const FormerFile former(file, seen);
  const auto whose = seen.path == file ? KIVFileFailure::SavedByOther : KIVFileFailure::OtherFile;
  if (former.exists && !former.isOurs && !mayReplaceOther) {
    throw KIVFileFailure{whose, "not the file last read or saved"};
  }

  KIVScratchFile::RemoveAbandoned(file);
  // Counts as failed until it has succeeded.
  const std::int64_t save = seen.failed.emplace_back(KIVFileRandom());
  if (former.canBeChanged) {
    Change(*former.locked, makeRows, save);
  } else {
    // Writes a whole new file. That also mends one to which another program has written meanwhile.
    const bool isLasting = !KIVPassingFolder::Holds(path);
    KIVScratchFile scratch(
        file, former.exists ? KIVScratchFile::Readers::Owner : KIVScratchFile::Readers::AsUsual);
    Fill(scratch, isLasting, makeRows, save);
    DropStrayJournal(file);
    if (former.exists || mayReplaceOther) {
      scratch.ReplaceTarget();
    } else if (!scratch.BecomeTarget()) {
      throw KIVFileFailure{whose, "somebody else was faster"};
    }
    if (isLasting) KIVSyncFolderOf(file);
  }
  seen = {file, save, KIVFileIdentity::Of(file)};
} catch (const KIVSqliteError& error) {
  throw KIVFileFailure{error.code == SQLITE_READONLY_DBMOVED ? KIVFileFailure::SavedByOther
                       : error.IsWithoutLocks()              ? KIVFileFailure::WithoutLocks
                       : error.Primary() == SQLITE_BUSY      ? KIVFileFailure::Busy
                                                             : KIVFileFailure::Unwritable,
                       error.message};
} catch (const std::bad_alloc& error) {
  throw KIVFileFailure{KIVFileFailure::NoMemoryToWrite, error.what()};
} catch (const std::system_error& error) {
  throw KIVFileFailure{KIVFileFailure::Unwritable, error.what()};
}

void KIVWriteFileRows(const std::string& path, const KIVFileRows& rows) {
  KIVFileSighting none;
  KIVWriteFileRows(path, true, none, [&](KIVBlockChoice, const KIVBlockSink& put) {
    for (const KIVBlockRow& block : rows.blocks) put(block);
    return KIVFileHead(rows);
  });
}
