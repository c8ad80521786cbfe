#pragma once

// Feature records packed into the bytes of a block, and back (docs/file-format.md, "Blocks"). A
// block spells out each type, attribute and link at its first use, so it depends on no other block
// and can be rewritten alone.

#include <cstdint>
#include <deque>
#include <map>
#include <string_view>
#include <tuple>
#include <unordered_map>

#include "platform/document/file/KIVFileRows.h"
#include "platform/feature/KIVFeatureRecord.h"

/// How many numbers of features belong to one block. Block 0 begins with number 0, block 1 with
/// 128, and so on.
constexpr std::uint32_t kKIVFeaturesPerBlock = 128;

/// Writes one block.
class KIVBlockEncoder {
 public:
  /// Tells in which row of the file's table `container` or `pointed` an object is stored.
  struct Rows {
    virtual std::uint32_t NumberOf(KIVIContainer* container) = 0;
    virtual std::uint32_t NumberOf(KIVPointedDocument* document) = 0;
  };

  KIVBlockEncoder(Rows& rows, KIVBlob& bytes) : m_rows(rows), m_bytes(bytes) {}

  /// Appends a record. Call it in ascending numbers. The names and links in the records must stay
  /// where they are as long as the encoder lives.
  void Add(const KIVFeatureRecord& record);

 private:
  void PutAttribute(const KIVRecordAttribute& attribute);
  void PutPointer(const KIVRecordPointer& pointer);
  void PutEntries(const KIVFeatureRecord& record, const KIVRecordValue& value);

  Rows& m_rows;
  KIVBlob& m_bytes;
  std::map<std::tuple<const void*, const void*>, std::uint32_t> m_types;
  std::map<std::tuple<const void*, int, bool>, std::uint32_t> m_attributes;
  std::map<const KIVFeatureLink*, std::uint32_t> m_links;
};

/// Reads the blocks of one file. Any bytes are safe: those that make no record throw a
/// KIVFileFailure. Whether the records make sense together is for KIVRecordReader to say.
class KIVBlockDecoder {
 public:
  /// Gives the object that is stored in this row of the file's table `container` or `pointed`; null
  /// when there is no such row.
  struct Rows {
    virtual KIVIContainer* ContainerAt(std::uint32_t number) = 0;
    virtual KIVPointedDocument* PointedAt(std::uint32_t number) = 0;
  };

  explicit KIVBlockDecoder(Rows& rows) : m_rows(rows) {}

  /// Starts on a block. The block must live as long as its records are used, since the names in
  /// these point into it. Their links live as long as the decoder.
  void Begin(const KIVBlockRow& block);
  /// False at the end of the block.
  bool Next(KIVFeatureRecord& record);

 private:
  KIVRecordAttribute GetAttribute();
  KIVRecordPointer GetPointer();
  const KIVFeatureLink* InternLink(std::string_view bytes);
  void GetEntries(KIVFeatureRecord& record, KIVRecordValue& value);

  Rows& m_rows;
  std::deque<std::string> m_bytesOfLinks;
  std::unordered_map<std::string_view, KIVFeatureLink> m_linksOfFile;  // By m_bytesOfLinks.
  std::u16string m_units;

  std::string_view m_rest;
  std::uint32_t m_firstNumber = 0;
  std::uint32_t m_freePlace = 0;
  std::vector<std::pair<std::string_view, std::string_view>> m_types;
  std::vector<KIVRecordAttribute> m_attributes;
  std::vector<const KIVFeatureLink*> m_links;
};
