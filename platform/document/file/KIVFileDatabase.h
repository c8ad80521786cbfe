#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/document/file/KIVBlockQueue.h"
#include "platform/document/file/KIVFileRows.h"
#include "platform/document/file/KIVFileSystem.h"

// Rows in, rows out: the database, its sum, and everything that keeps a save from losing anything.
// Nothing here knows what a feature is. Failures are thrown as KIVFileFailure.

/// What a document remembers of a file that it has read or written. It tells whether somebody else
/// has written the file since.
struct KIVFileSighting {
  std::string path;
  std::int64_t save = 0;
  std::optional<KIVFileIdentity> identity;
  /// The numbers of the saves that have failed since the document read or wrote the file. If only
  /// the last step of a save has failed, the file may have its number all the same.
  std::vector<std::int64_t> failed = {};
};

// KIVFileDatabaseRead.cpp

/// All rows of a sound database of our schema whose sum is right. An interrupted save is rolled
/// back first. After a failure `blocks` may hold some that nobody must use.
KIVFileHead KIVReadFileRows(const std::string& path, KIVFileSighting& seen, KIVBlockQueue& blocks);
/// All rows of the file at once, for code that examines or alters a file. May be called on any
/// thread.
KIVFileRows KIVReadFileRows(const std::string& path, KIVFileSighting& seen);

/// Only the row of the document and the UUIDs of the documents that it points at. The sum is not
/// checked.
KIVFileHead KIVPeekAtFile(const std::string& path);

/// Throws unless the file begins like a document file. Call it before SQLite opens the file.
void KIVCheckFileHeader(const std::string& path);

/// An interrupted save leaves a journal, which SQLite rolls back at the next connection. This
/// deletes the journal when the file is sound without it, because somebody has put a backup there,
/// or the save was complete. Call it with a resolved path before a connection is opened.
void KIVDropOutdatedJournal(const std::string& file);

/// The one row of `document`.
KIVDocumentRow KIVReadDocumentRow(KIVSqliteDatabase& database);

// KIVFileDatabaseWrite.cpp

/// Which blocks a KIVRowMaker is to make. It always makes the other tables whole; the save itself
/// fills in the columns `save` and `sum`.
enum class KIVBlockChoice {
  All,
  /// The blocks that have changed since the document last read or wrote the file. One that has lost
  /// all its features is given without bytes.
  Changed
};

using KIVBlockSink = std::function<void(const KIVBlockRow&)>;
/// Passes the chosen blocks to the sink, in ascending numbers, and then returns the rows of the
/// other tables.
using KIVRowMaker = std::function<KIVFileHead(KIVBlockChoice, const KIVBlockSink&)>;

/// Brings the file at `path` to the given rows, or leaves it as it was. Updates `seen`, of which a
/// failure changes only `failed`. When another file lies there than the one seen, or somebody else
/// has written that since, it is replaced only with `mayReplaceOther`.
void KIVWriteFileRows(const std::string& path, bool mayReplaceOther, KIVFileSighting& seen,
                      const KIVRowMaker& makeRows);
/// Writes a whole file of these rows, in place of whatever lies there now.
void KIVWriteFileRows(const std::string& path, const KIVFileRows& rows);
