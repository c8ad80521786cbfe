#pragma once

#include <cstdint>
#include <string>
#include <tuple>
#include <vector>

#include "platform/document/file/KIVSqlite.h"

// The tables of a document file, one struct each. Reading, writing and the sum all go by Columns.

constexpr std::uint32_t kKIVFileApplicationId = 0x4B495644;  // "KIVD"
constexpr std::int32_t kKIVFileVersion = 1;

struct KIVDocumentRow {
  static constexpr const char* kTable = "document";
  static constexpr const char* kSchema =
      "CREATE TABLE document (no INTEGER PRIMARY KEY, type TEXT NOT NULL, uuid TEXT NOT NULL, "
      "modified INTEGER NOT NULL, next INTEGER NOT NULL, save INTEGER NOT NULL, "
      "sum INTEGER NOT NULL) STRICT";
  static auto Columns(auto& r) {
    return std::tie(r.no, r.type, r.uuid, r.modified, r.next, r.save, r.sum);
  }

  std::int64_t no = 1;
  std::string type, uuid;
  std::int64_t modified = 0;
  std::int64_t next = 1;  ///< the number that the next stored feature gets
  std::int64_t save = 0;  ///< random, new at each save
  std::int64_t sum = 0;   ///< of the hashes of all rows, this one taken with a sum of 0
};

struct KIVContainerRow {
  static constexpr const char* kTable = "container";
  static constexpr const char* kSchema =
      "CREATE TABLE container (no INTEGER PRIMARY KEY, identifier TEXT NOT NULL, "
      "type TEXT NOT NULL, super_type TEXT NOT NULL, uuid TEXT NOT NULL, "
      "flags TEXT NOT NULL) STRICT";
  static auto Columns(auto& r) {
    return std::tie(r.no, r.identifier, r.type, r.superType, r.uuid, r.flags);
  }

  std::int64_t no = 0;
  std::string identifier, type, superType, uuid;
  std::string flags;  ///< project flags, each ended by a line feed
};

struct KIVPointedRow {
  static constexpr const char* kTable = "pointed";
  static constexpr const char* kSchema =
      "CREATE TABLE pointed (no INTEGER PRIMARY KEY, type TEXT NOT NULL, "
      "environment TEXT NOT NULL, uuid TEXT NOT NULL, near TEXT NOT NULL, "
      "path TEXT NOT NULL) STRICT";
  static auto Columns(auto& r) {
    return std::tie(r.no, r.type, r.environment, r.uuid, r.near, r.path);
  }

  std::int64_t no = 0;
  std::string type, environment;
  std::string uuid;  ///< empty for a type that has none
  std::string near;  ///< path from the folder of this file
  std::string path;  ///< empty: this document itself
};

struct KIVBlockRow {
  static constexpr const char* kTable = "block";
  static constexpr const char* kSchema =
      "CREATE TABLE block (no INTEGER PRIMARY KEY, features BLOB NOT NULL) STRICT";
  static auto Columns(auto& r) { return std::tie(r.no, r.features); }

  std::int64_t no = 0;
  KIVBlob features;  ///< see KIVFeatureBlock.h
};

/// The short tables of a file, each in ascending numbers. Its blocks are passed on one by one.
struct KIVFileHead {
  KIVDocumentRow document;
  std::vector<KIVContainerRow> containers;
  std::vector<KIVPointedRow> pointed;
};

/// All of a file at once, for code that examines or alters a file.
struct KIVFileRows : KIVFileHead {
  std::vector<KIVBlockRow> blocks;
};

/// The 64-bit FNV-1a hash of a row: its table's name, then its columns.
class KIVRowHash {
 public:
  template <class Row>
  static std::uint64_t Of(const Row& row) {
    KIVRowHash hash;
    hash.Add(std::string(Row::kTable));
    std::apply([&](const auto&... column) { (hash.Add(column), ...); }, Row::Columns(row));
    return hash.m_value;
  }

  template <class Row>
  static std::uint64_t Of(const std::vector<Row>& rows) {
    std::uint64_t sum = 0;
    for (const Row& row : rows) sum += Of(row);
    return sum;
  }

  /// What the row of `document` adds to the sum of the file. That sum is a column of the row, and
  /// is taken as 0 here.
  static std::uint64_t Of(KIVDocumentRow row) {
    row.sum = 0;
    return Of<KIVDocumentRow>(row);
  }

  static std::uint64_t Of(const KIVFileHead& head) {
    return Of(head.document) + Of(head.containers) + Of(head.pointed);
  }

 private:
  void AddByte(unsigned char byte) { m_value = (m_value ^ byte) * 0x100000001B3; }
  void Add(std::int64_t number) {
    for (int shift = 0; shift < 64; shift += 8)
      AddByte(static_cast<unsigned char>(number >> shift));
  }
  template <class Bytes>
  void Add(const Bytes& bytes) {
    Add(static_cast<std::int64_t>(bytes.size()));
    for (const unsigned char byte : bytes) AddByte(byte);
  }

  std::uint64_t m_value = 0xCBF29CE484222325;
};

/// A statement with the name of the row's table in the place of its "@".
template <class Row>
std::string KIVOnTable(std::string sql) {
  sql.replace(sql.find('@'), 1, Row::kTable);
  return sql;
}

/// The row at which the statement stands.
template <class Row>
Row KIVReadRow(KIVSqliteStatement& statement) {
  Row row;
  std::apply([&](auto&... column) { statement.Read(column...); }, Row::Columns(row));
  return row;
}

/// The rows of a table in ascending numbers; with a limit, only the first ones.
template <class Row>
std::vector<Row> KIVReadTable(KIVSqliteDatabase& database, std::int64_t limit = -1) {
  KIVSqliteStatement select(database, KIVOnTable<Row>("SELECT * FROM @ ORDER BY no LIMIT ?"));
  std::vector<Row> rows;
  for (select.With(limit); select.Step();) rows.push_back(KIVReadRow<Row>(select));
  return rows;
}
