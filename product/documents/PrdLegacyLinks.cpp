#include "product/documents/PrdLegacyLinks.h"

#include <cstdint>
#include <string_view>

namespace {

using Bytes = std::span<const unsigned char>;

constexpr std::int64_t kWord = 8;
constexpr std::int64_t kRecordSize = 16;
constexpr int kLinkRecord = 20;
constexpr int kOlderLinkRecord = 15;

/// Reads an unsigned number. So a negative count or offset in a damaged file becomes far too large,
/// and is refused.
std::int64_t NumberAt(Bytes data, std::int64_t offset, int width) {
  std::int64_t number = 0;
  for (const unsigned char byte : data.subspan(offset, width)) number = number << 8 | byte;
  return number;
}

std::string_view TextOf(Bytes bytes) {
  return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}

/// The offset of the last link record. Without one, that of the first record of the older kind. 0
/// when the file has neither.
std::int64_t FindRecord(Bytes data, std::int64_t count) {
  std::int64_t last = 0, firstOlder = 0;
  for (std::int64_t at = kWord; at < kWord + count * kRecordSize; at += kRecordSize) {
    const std::int64_t type = NumberAt(data, at, 4);
    if (type == kLinkRecord) last = at;
    if (type == kOlderLinkRecord && !firstOlder) firstOlder = at;
  }
  return last ? last : firstOlder;
}

void Keep(PrdLegacyLink& link, std::string_view tag, std::string_view value) {
  value = value.substr(0, value.find('\0'));
  if (tag == "TYPE") link.type = value;
  if (tag == "TITL") link.title = value.substr(0, 80);
  if (tag == "DSNA") link.dataSet = value.substr(0, 44);
  if (tag == "IDEN") link.identification = value;
  if (tag == "COID") link.coid = value;
  if (tag == "COMP") link.comp = value;
  if (tag == "ENV ") link.env = value;
  if (tag == "TAB ") link.tab = value;
}

/// Reads the block at the start of `rest` and answers its length. 0 when the block is longer than
/// `rest`.
std::int64_t ReadBlock(Bytes rest, PrdLegacyLink& link) {
  if (std::ssize(rest) < 2 * kWord) return 0;
  const bool holdsBytes = rest[5] == '1';
  const std::int64_t size = NumberAt(rest, 6, 2);
  const std::int64_t length = holdsBytes ? kWord * (2 + (size - 1) / kWord)
                                         : kWord * (3 + (NumberAt(rest, 12, 4) * size - 1) / kWord);
  if (length > std::ssize(rest)) return 0;
  Keep(link, TextOf(rest.first(4)),
       TextOf(rest.subspan(kWord, holdsBytes ? size : length - kWord)));
  return length;
}

}  // namespace

std::optional<PrdLegacyLink> PrdParseLegacyLink(Bytes data) {
  if (std::ssize(data) < kWord) return {};
  const std::int64_t count = NumberAt(data, 0, 4);
  const std::int64_t area = kWord + count * kRecordSize;
  const std::int64_t record = area <= std::ssize(data) ? FindRecord(data, count) : 0;
  if (!record) return {};
  const std::int64_t start = area + kWord * NumberAt(data, record + 8, 4);
  const std::int64_t end = start + kWord * NumberAt(data, record + 4, 4);
  if (end > std::ssize(data)) return {};

  PrdLegacyLink link;
  for (std::int64_t at = start + 2 * kWord; at < end;) {
    const std::int64_t length = ReadBlock(data.subspan(at), link);
    if (!length) return {};
    at += length;
  }
  return link;
}
