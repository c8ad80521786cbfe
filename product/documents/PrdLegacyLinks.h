#pragma once

// The data of a link element in a legacy session file. All integers are big-endian.
//
//     4 bytes   number of records n, then 4 unused
//     16 n      records: type, length and offset in words of 8 bytes, 4 unused
//     ...       the area that these offsets count from
//
// After two words of its own, a record is a row of blocks: a tag of four characters, an unused
// byte, a kind, a size of two bytes, then the value.

#include <optional>
#include <span>
#include <string>

/// The values that say where a linked model is, as stored: padded with blanks.
struct PrdLegacyLink {
  std::string type;  ///< Begins with "FILE", "SPOL", "DBMS" or "INIT".
  std::string title;
  std::string dataSet;
  std::string identification;
  /// The keys of an object on the data-management side.
  std::optional<std::string> coid, comp, env, tab;
};

/// Reads the data of a link element. Nothing when there is no link record, or when a count, offset
/// or length leaves the data.
std::optional<PrdLegacyLink> PrdParseLegacyLink(std::span<const unsigned char> data);
