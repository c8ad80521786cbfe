// The rows of one file of the sample. They are written as a sound database with the right sum, so
// that every input reaches the decoding of the rows.

#include <random>

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/document/file/KIVFeatureBlock.h"
#include "platform/document/file/KIVFileDatabase.h"
#include "platform/document/file/KIVFileFailure.h"
#include "platform/testing/PlainNumbering.h"

namespace {

// An input is the choice of a file and then its rows, column by column. Any bytes give rows.

struct Packer {
  // Writes the low `width` bytes of the number, lowest first: 258 in two bytes becomes 2, 1, which
  // `Unpacker::Number` puts together again as 2 + 256.
  void operator()(std::int64_t number, int width = 8) {
    for (int i = 0; i < width; ++i) bytes += static_cast<char>(number >> 8 * i);
  }
  // The length goes first, in two bytes, since a column has no end mark of its own. The constraint
  // keeps numbers, which are no classes, on the overload above.
  template <class Bytes>
  requires std::is_class_v<Bytes>
  void operator()(const Bytes& column) {
    (*this)(std::ssize(column), 2);
    bytes.append(column.begin(), column.end());
  }
  void Count(const auto& table) { (*this)(std::ssize(table), 1); }

  std::string bytes;
};

struct Unpacker {
  // `substr` cuts the count down to what is left, so past the end of the input a text comes out
  // short or empty, and a number lacks its high bytes, which then count as zero.
  std::string_view Take(std::size_t count) {
    const std::string_view taken = bytes.substr(0, count);
    bytes.remove_prefix(taken.size());
    return taken;
  }
  std::uint64_t Number(int width) {
    std::uint64_t number = 0;
    for (int shift = 0; const unsigned char byte : Take(width)) {
      number |= std::uint64_t{byte} << std::exchange(shift, shift + 8);
    }
    return number;
  }
  void operator()(std::int64_t& number) { number = Number(8); }
  void operator()(auto& column) {
    const std::string_view taken = Take(Number(2));
    column.assign(taken.begin(), taken.end());
  }
  // The remainder bounds a table to 15 rows, whatever the byte says: 200 gives 200 % 16 = 8.
  void Count(auto& table) { table.resize(Number(1) % 16); }

  std::string_view bytes;
};

// Packing and unpacking both go through here, so the two agree on the order of columns and tables.
// `Count` has to come before the rows, because `Unpacker` makes the rows there that the loop then
// fills.
void ForEachColumn(KIVFileRows& rows, auto& visitor) {
  const auto visitRow = [&]<class Row>(Row& row) {
    std::apply([&](auto&... column) { (visitor(column), ...); }, Row::Columns(row));
  };
  const auto visitTable = [&](auto& table) {
    visitor.Count(table);
    for (auto& row : table) visitRow(row);
  };
  visitRow(rows.document);
  visitTable(rows.containers);
  visitTable(rows.pointed);
  visitTable(rows.blocks);
}

struct Input {
  static Input Of(std::string_view bytes) {
    Input input{TakeChoice(bytes, kSampleFiles.size()), {}};
    Unpacker unpacker{bytes};
    ForEachColumn(input.rows, unpacker);
    return input;
  }

  std::string Bytes() {
    Packer packer;
    ForEachColumn(rows, packer);
    return WithChoice(file, packer.bytes);
  }

  std::size_t file;
  KIVFileRows rows;
};

std::vector<std::string> Seeds() {
  std::vector<std::string> seeds;
  for (std::size_t file = 0; file < kSampleFiles.size(); ++file) {
    KIVFileSighting seen;
    seeds.push_back(Input{file, KIVReadFileRows(kSampleFiles[file], seen)}.Bytes());
  }
  return seeds;
}

bool Read(std::string_view bytes) {
  const Input input = Input::Of(bytes);
  const char* const file = kSampleFiles[input.file];
  std::filesystem::remove(file);
  try {
    KIVWriteFileRows(file, input.rows);
  } catch (const KIVFileFailure&) {
    return false;  // Two rows with one number.
  }

  KIVApplication application("fuzz");
  const KIVIProduct_var root = OpenSample();
  // The input counts only when the sample opens and has loaded the written file; otherwise the
  // steps below would not meet its rows.
  if (!root || !KIVDocumentServices::GetDocumentInSession(file)) return false;
  Walk(root);
  Show(root);
  Edit(root);
  SaveAndReopen();
  return true;
}

// Changed bytes seldom still make records. These changes keep each record well-formed.

void ChangeOne(std::vector<KIVFeatureRecord>& records, std::minstd_rand& random,
               const ByteMutator& mutateBytes) {
  // Needs a list that is not empty, as `% 0` is undefined. `withAny` sees to that for the lists of
  // a record, and `Mutate` for the records.
  const auto any = [&](auto& items) -> auto& { return items[random() % items.size()]; };
  const auto withAny = [&](auto& items, auto change) {
    if (!items.empty()) change(any(items));
  };
  const auto changeText = [&](KIVUnicodeString& text) {
    std::string bytes(text.ToUtf8());
    mutateBytes(bytes);
    text = KIVUnicodeString(std::string_view(bytes));
  };
  // The mutator may change the length: `copy` drops what exceeds the number, and leaves its last
  // bytes as they were when there are too few.
  const auto changeNumber = [&](auto& number) {
    std::string bytes(reinterpret_cast<const char*>(&number), sizeof number);
    mutateBytes(bytes);
    bytes.copy(reinterpret_cast<char*>(&number), sizeof number);
  };
  KIVFeatureRecord &record = any(records), &other = any(records);
  // When `other` has pointers, this is one of them in 1 of 3 cases, its reference in 2 of 9 and
  // its own number in 4 of 9. `other` may be `record`, so a record can come to point at itself.
  const KIVRecordPointer pointer = random() % 3 == 0 && !other.pointers.empty()
                                       ? any(other.pointers)
                                   : random() % 3 == 0 ? other.reference
                                                       : KIVRecordPointer{other.id.number};
  // One of these runs for each call. The flips change a single bit, as flags 5 with bit 1 become
  // 7; a change that finds its list empty does nothing.
  const std::function<void()> changes[] = {
      [&] { record.flags ^= 1 << random() % 8; },
      [&] { record.father = other.id.number; },
      [&] { record.reference = pointer, record.flags = 0; },
      [&] { record.origin = other.id; },
      [&] { record.type = other.type, record.catalog = other.catalog; },
      [&] { record.container = other.container; },
      [&] { changeText(record.name); },
      [&] { changeNumber(random() % 2 ? record.timeStamp : record.updateStamp); },
      [&] { withAny(record.pointers, [&](auto& entry) { entry = pointer; }); },
      [&] { withAny(record.pointers, [](auto& entry) { entry = {}; }); },
      [&] { withAny(record.texts, changeText); },
      [&] { withAny(record.integers, changeNumber); },
      [&] { withAny(record.reals, changeNumber); },
      [&] { withAny(record.values, [&](auto& value) { value.state ^= 1 << random() % 6; }); },
      [&] { withAny(record.values, [](auto& value) { value.count -= value.count > 0; }); },
      [&] {
        if (record.values.empty()) return;
        record.values.erase(record.values.begin() + random() % record.values.size());
      },
      [&] {
        if (record.values.empty() || other.values.empty()) return;
        any(record.values).attribute.name = any(other.values).attribute.name;
      },
  };
  changes[random() % std::size(changes)]();
}

// Decodes the first block, changes one record and encodes all of them again. `bytes` is assigned
// last, so when this returns false, also after a failure in the decoder or encoder, it still holds
// the input.
bool Mutate(std::string& bytes, unsigned seed, const ByteMutator& mutateBytes) try {
  Input input = Input::Of(bytes);
  if (input.rows.blocks.empty()) return false;
  PlainNumbering numbering;
  KIVBlockDecoder decoder(numbering);
  decoder.Begin(input.rows.blocks.front());
  std::vector<KIVFeatureRecord> records;
  for (KIVFeatureRecord record; decoder.Next(record);) records.push_back(record);
  if (records.empty()) return false;

  // The seed fixes the choice of record and change, so that a run can be repeated.
  std::minstd_rand random(seed);
  ChangeOne(records, random, mutateBytes);
  KIVBlob block;
  KIVBlockEncoder encoder(numbering, block);
  for (const KIVFeatureRecord& record : records) encoder.Add(record);
  input.rows.blocks.front().features = block;
  bytes = input.Bytes();
  return true;
} catch (const KIVFileFailure&) {
  return false;
}

const FuzzEntry entry("document", {Seeds, Read, Mutate});

}  // namespace
