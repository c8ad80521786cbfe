#include "platform/document/file/KIVFeatureBlock.h"

#include <bit>
#include <cstring>
#include <limits>

#include "platform/document/file/KIVFileFailure.h"
#include "platform/feature/KIVISpecAttrKey.h"

namespace {

static_assert(std::endian::native == std::endian::little, "fixed-size values are copied as is");

// The kinds of values in a record: for each, a function that writes it and one that reads it.

/// Seven bits a byte, the lowest first; the top bit says that more follow.
void PutNumber(KIVBlob& bytes, std::uint64_t number) {
  for (; number >= 0x80; number >>= 7) bytes.push_back(static_cast<unsigned char>(number | 0x80));
  bytes.push_back(static_cast<unsigned char>(number));
}

std::string_view Take(std::string_view& rest, std::size_t size) {
  KIVRequireOfFile(size <= rest.size(), "a record is cut short");
  const std::string_view taken(rest.data(), size);
  rest.remove_prefix(size);
  return taken;
}

template <class Number = std::uint32_t>
Number GetNumber(std::string_view& rest) {
  std::uint64_t number = 0;
  for (int shift = 0;; shift += 7) {
    KIVRequireOfFile(shift < 35, "a number has no end");
    const auto byte = static_cast<unsigned char>(Take(rest, 1)[0]);
    number |= std::uint64_t{byte & 0x7Fu} << shift;
    if (byte < 0x80) break;
  }
  KIVRequireOfFile(number <= std::numeric_limits<Number>::max(), "a number is too large");
  return static_cast<Number>(number);
}

/// Reads how many entries follow. Each takes a byte at least, so a higher number than that of the
/// bytes left is an error.
std::uint32_t GetCount(std::string_view& rest) {
  const std::uint32_t count = GetNumber(rest);
  KIVRequireOfFile(count <= rest.size(), "a record is cut short");
  return count;
}

void PutBytes(KIVBlob& bytes, const void* data, std::size_t size) {
  const auto* first = static_cast<const unsigned char*>(data);
  bytes.insert(bytes.end(), first, first + size);
}

template <class Value>
void PutFixed(KIVBlob& bytes, Value value) {
  PutBytes(bytes, &value, sizeof value);
}

template <class Value>
Value GetFixed(std::string_view& rest) {
  Value value;
  std::memcpy(&value, Take(rest, sizeof value).data(), sizeof value);
  return value;
}

template <class Value>
std::uint32_t AppendFixed(std::string_view& rest, std::uint32_t count, std::vector<Value>& values) {
  const std::size_t first = values.size();
  const std::string_view bytes = Take(rest, count * sizeof(Value));
  values.resize(first + count);
  if (count > 0) std::memcpy(&values[first], bytes.data(), bytes.size());
  return first;
}

void PutName(KIVBlob& bytes, std::string_view name) {
  PutNumber(bytes, name.size());
  PutBytes(bytes, name.data(), name.size());
}

std::string_view GetName(std::string_view& rest) { return Take(rest, GetNumber(rest)); }

/// Writes a text unit by unit, and not as UTF-8, which has no form for half a surrogate pair.
void PutText(KIVBlob& bytes, const KIVUnicodeString& text) {
  const std::u16string_view units = text.View();
  PutNumber(bytes, units.size());
  for (const char16_t unit : units) PutNumber(bytes, unit);
}

KIVUnicodeString GetText(std::string_view& rest, std::u16string& units) {
  units.resize(GetCount(rest));
  for (char16_t& unit : units) unit = GetNumber<std::uint16_t>(rest);
  return KIVUnicodeString(std::u16string_view(units));
}

void PutId(KIVBlob& bytes, KIVFeatureId id) {
  PutNumber(bytes, id.number);
  PutFixed(bytes, id.birth);
}

KIVFeatureId GetId(std::string_view& rest) {
  return {GetNumber(rest), GetFixed<std::uint32_t>(rest)};
}

/// The flag kLeftOver of a copy says that its element was removed and may come back. This turns the
/// flag into the form that it has in a file, or back when `isInFile`.
/// In a file the copy has both marks instead, "out of date" and "up to date", which no feature has
/// otherwise. An older version of the program, which knows no such flag, takes the copy for one
/// that is out of date, and does not refuse the document. A copy that has one of the marks already
/// is stored as it is.
std::uint8_t ExchangeLeftOver(std::uint8_t flags, bool isInFile) {
  constexpr int kMarks = KIVFeatureRecord::kOutOfDate | KIVFeatureRecord::kUpToDate;
  constexpr int kEither = KIVFeatureRecord::kLeftOver | kMarks;
  const int present = isInFile ? kMarks : KIVFeatureRecord::kLeftOver;
  const bool isIt = (flags & KIVFeatureRecord::kCopy) && (flags & kEither) == present;
  return isIt ? flags ^ kEither : flags;
}

/// The index of a key in order of first use, and whether this is its first use.
template <class Key>
std::pair<std::uint32_t, bool> IndexOf(std::map<Key, std::uint32_t>& known, const Key& key) {
  const auto [entry, isNew] = known.try_emplace(key, known.size());
  return {entry->second, isNew};
}

/// The entry at an index. Where an index is used first, its definition follows in the file, and
/// `define` reads that.
template <class Entry, class Define>
Entry EntryAt(std::vector<Entry>& known, std::uint64_t index, Define define) {
  KIVRequireOfFile(index <= known.size(), "a name or link is used before it is defined");
  if (index == known.size()) known.push_back(define());
  return known[index];
}

}  // namespace

void KIVBlockEncoder::Add(const KIVFeatureRecord& record) {
  PutId(m_bytes, {record.id.number % kKIVFeaturesPerBlock, record.id.birth});
  PutNumber(m_bytes, m_rows.NumberOf(record.container));
  const auto [type, isNewType] = IndexOf(m_types, {record.type.data(), record.catalog.data()});
  PutNumber(m_bytes, type);
  if (isNewType) {
    PutName(m_bytes, record.type);
    PutName(m_bytes, record.catalog);
  }
  PutFixed(m_bytes, ExchangeLeftOver(record.flags, false));
  PutPointer(record.reference);
  PutNumber(m_bytes, record.father);
  if (record.flags & KIVFeatureRecord::kCopy) {
    PutAttribute(record.role);
    PutId(m_bytes, record.origin);
  }
  PutText(m_bytes, record.name);
  PutFixed(m_bytes, record.timeStamp);
  PutFixed(m_bytes, record.updateStamp);

  PutNumber(m_bytes, record.values.size());
  for (const KIVRecordValue& value : record.values) {
    PutAttribute(value.attribute);
    PutFixed(m_bytes, value.state);
    PutFixed(m_bytes, value.stamp);
    PutEntries(record, value);
  }
}

bool KIVBlockDecoder::Next(KIVFeatureRecord& record) {
  if (m_rest.empty()) return false;
  record.Clear();

  const KIVFeatureId place = GetId(m_rest);
  KIVRequireOfFile(place.number >= m_freePlace && place.number < kKIVFeaturesPerBlock,
                   "features are out of order");
  m_freePlace = place.number + 1;
  record.id = {m_firstNumber + place.number, place.birth};
  record.container = m_rows.ContainerAt(GetNumber(m_rest));
  KIVRequireOfFile(record.container, "a feature lies in no container");
  std::tie(record.type, record.catalog) = EntryAt(m_types, GetNumber(m_rest), [&] {
    return std::pair{GetName(m_rest), GetName(m_rest)};
  });
  record.flags = ExchangeLeftOver(GetFixed<std::uint8_t>(m_rest), true);
  record.reference = GetPointer();
  record.father = GetNumber(m_rest);
  if (record.flags & KIVFeatureRecord::kCopy) {
    record.role = GetAttribute();
    record.origin = GetId(m_rest);
  }
  record.name = GetText(m_rest, m_units);
  record.timeStamp = GetFixed<std::int32_t>(m_rest);
  record.updateStamp = GetFixed<std::int32_t>(m_rest);

  for (std::uint32_t left = GetCount(m_rest); left > 0; --left) {
    KIVRecordValue& value = record.values.emplace_back();
    value.attribute = GetAttribute();
    value.state = GetFixed<std::uint8_t>(m_rest);
    value.stamp = GetFixed<std::int32_t>(m_rest);
    GetEntries(record, value);
  }
  return true;
}

void KIVBlockDecoder::Begin(const KIVBlockRow& block) {
  KIVRequireOfFile(block.no >= 0 && block.no <= UINT32_MAX / kKIVFeaturesPerBlock,
                   "a block is out of range");
  m_rest = {reinterpret_cast<const char*>(block.features.data()), block.features.size()};
  m_firstNumber = block.no * kKIVFeaturesPerBlock;
  m_freePlace = 0;
  m_types.clear();
  m_attributes.clear();
  m_links.clear();
}

void KIVBlockEncoder::PutAttribute(const KIVRecordAttribute& attribute) {
  const auto [index, isNew] =
      IndexOf(m_attributes, {attribute.name.data(), attribute.kind, attribute.isList});
  PutNumber(m_bytes, index);
  if (!isNew) return;
  PutName(m_bytes, attribute.name);
  PutNumber(m_bytes, attribute.kind * 2 + attribute.isList);
}

KIVRecordAttribute KIVBlockDecoder::GetAttribute() {
  return EntryAt(m_attributes, GetNumber(m_rest), [&] {
    const std::string_view name = GetName(m_rest);
    const int kind = GetNumber<std::uint8_t>(m_rest);
    return KIVRecordAttribute{name, kind / 2, kind % 2 == 1};
  });
}

// A pointer is stored as a number: 2 * n for the feature with the number n, 2 * i + 1 for the link
// with the index i.

void KIVBlockEncoder::PutPointer(const KIVRecordPointer& pointer) {
  if (!pointer.link) return PutNumber(m_bytes, std::uint64_t{pointer.number} * 2);
  const auto [index, isNew] = IndexOf(m_links, pointer.link);
  PutNumber(m_bytes, std::uint64_t{index} * 2 + 1);
  if (!isNew) return;

  KIVBlob link;
  PutNumber(link, m_rows.NumberOf(pointer.link->document));
  PutNumber(link, pointer.link->object.size());
  for (const KIVFeatureId id : pointer.link->object) PutId(link, id);
  for (const KIVString& element : pointer.link->elements) PutName(link, element);
  PutNumber(m_bytes, link.size());
  PutBytes(m_bytes, link.data(), link.size());
}

KIVRecordPointer KIVBlockDecoder::GetPointer() {
  const auto code = GetNumber<std::uint64_t>(m_rest);
  KIVRequireOfFile(code / 2 <= UINT32_MAX, "a number is too large");
  if (code % 2 == 0) return {static_cast<std::uint32_t>(code / 2), nullptr};
  return {0, EntryAt(m_links, code / 2, [&] { return InternLink(GetName(m_rest)); })};
}

const KIVFeatureLink* KIVBlockDecoder::InternLink(std::string_view bytes) {
  if (const auto known = m_linksOfFile.find(bytes); known != m_linksOfFile.end()) {
    return &known->second;
  }
  KIVFeatureLink& link = m_linksOfFile[m_bytesOfLinks.emplace_back(bytes)];
  link.document = m_rows.PointedAt(GetNumber(bytes));
  KIVRequireOfFile(link.document, "a link names no document");
  for (std::uint32_t left = GetCount(bytes); left > 0; --left) link.object.push_back(GetId(bytes));
  while (!bytes.empty()) link.elements.emplace_back(GetName(bytes));
  return &link;
}

void KIVBlockEncoder::PutEntries(const KIVFeatureRecord& record, const KIVRecordValue& value) {
  PutNumber(m_bytes, value.count);
  if (value.count == 0) return;
  const std::uint32_t end = value.first + value.count;
  switch (value.attribute.kind) {
    case tk_double:
      return PutBytes(m_bytes, &record.reals[value.first], value.count * sizeof(double));
    case tk_integer:
    case tk_boolean:
      return PutBytes(m_bytes, &record.integers[value.first], value.count * sizeof(std::int32_t));
    case tk_string:
    case tk_techno:
      for (auto i = value.first; i < end; ++i) PutText(m_bytes, record.texts[i]);
      return;
    default:
      for (auto i = value.first; i < end; ++i) PutPointer(record.pointers[i]);
  }
}

void KIVBlockDecoder::GetEntries(KIVFeatureRecord& record, KIVRecordValue& value) {
  value.count = GetCount(m_rest);
  KIVRequireOfFile(value.attribute.isList || value.count <= 1, "a single value has many entries");
  switch (value.attribute.kind) {
    case tk_double:
      value.first = AppendFixed(m_rest, value.count, record.reals);
      return;
    case tk_integer:
    case tk_boolean:
      value.first = AppendFixed(m_rest, value.count, record.integers);
      return;
    case tk_string:
    case tk_techno:
      value.first = record.texts.size();
      for (auto i = value.count; i > 0; --i) record.texts.push_back(GetText(m_rest, m_units));
      return;
    case tk_component:
    case tk_external:
    case tk_specobject:
      value.first = record.pointers.size();
      for (auto i = value.count; i > 0; --i) record.pointers.push_back(GetPointer());
      return;
    default:
      KIVRequireOfFile(value.attribute.kind == 0 && value.count == 0, "a kind is unknown");
  }
}
