// Any bytes may be opened: the end is a document or a clear error.

#include <sys/stat.h>

#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIProjectFlag.h"
#include "platform/document/file/KIVFeatureBlock.h"
#include "platform/document/file/KIVFileDatabase.h"
#include "platform/document/file/KIVSqlite.h"
#include "platform/document/file/tests/FileTestModel.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/PlainNumbering.h"

// Supplies the flags for containers of type FlaggedCont: Second is current, First and Second are
// known. The fault table builds on this, as a container with just First opens while one that also
// has Third gives ERR_2004.
class FileTestFlags final : public KIVIProjectFlag {
  KIV_CLASS(FileTestFlags)

 public:
  KIVListValKIVUnicodeString* GetCurrentFlags() override {
    auto* const flags = new KIVListValKIVUnicodeString;
    flags->Append("Second");
    return flags;
  }
  KIVListValKIVUnicodeString* GetKnownFlags() override {
    // Starts from the current flags, so a flag that is current is also known. Both methods hand
    // out a new list and keep no pointer to it.
    auto* const flags = GetCurrentFlags();
    flags->Append("First");
    return flags;
  }
};

KIV_DEFINE_CLASS(FileTestFlags, KIVBaseUnknown, KIVCodeExtension, "FlaggedCont")
KIV_TIE(KIVIProjectFlag, FileTestFlags)

namespace file_test {
namespace {

/// Changes the records of the first block.
void ChangeRecords(KIVFileRows& rows,
                   const std::function<void(std::vector<KIVFeatureRecord>&)>& change) {
  // Decoder and encoder share one numbering, so identifiers that were turned into numbers on
  // reading are turned back by the same table on writing.
  PlainNumbering numbering;
  KIVBlockDecoder decoder(numbering);
  decoder.Begin(rows.blocks[0]);
  std::vector<KIVFeatureRecord> records;
  for (KIVFeatureRecord record; decoder.Next(record);) records.push_back(record);
  change(records);
  // A separate blob, because the decoder was started on the one in the rows.
  KIVBlob bytes;
  KIVBlockEncoder encoder(numbering, bytes);
  for (const KIVFeatureRecord& record : records) encoder.Add(record);
  // The encoder still exists here, so this relies on the blob being complete after the last Add.
  rows.blocks[0].features = bytes;
}

// Gives each test a sound file in three forms: its raw bytes, its decoded rows, and a dump of its
// content. Tests harm a copy of the bytes or rows, write it over the same path, and compare the
// outcome with an error key or the dump.
class AnyBytes : public testing::Test {
 protected:
  AnyBytes() {
    KIVDocument* const document = NewDocument(m_path);
    FillWithEverything(document, NewDocument(m_folder.File("B.KIVProcess")));
    // The flag cases edit the last container row, so they count on this container being the last
    // in the file.
    KIVCreateApplicativeContainer(document, "FlaggedCont", "KIVFeatCont", "Flagged");
    Save(document);
    m_content = Everything(document);
    // The dump must be taken before this, since it needs the live document. From here on the tests
    // obtain the document by opening the file.
    KIVResetSession();
    m_bytes = m_folder.Read("A.KIVProcess");
    KIVFileSighting seen;
    m_rows = KIVReadFileRows(m_path.ConvertToChar(), seen);
  }

  // Stores the bytes as they are, so a sum inside them is not adjusted to a change.
  void Write(const std::string& bytes) { m_folder.Write("A.KIVProcess", bytes); }

  /// A well-formed database with the right sum.
  void Write(const KIVFileRows& rows) { KIVWriteFileRows(m_path.ConvertToChar(), rows); }

  /// What opens can be walked, saved and opened again.
  void ExpectWholeDocumentOrError() {
    // Closes the document again if it opens, so the Open below is a second, separate load.
    // ERR_2002 is not accepted, because the file does exist.
    const std::string error = OpenError(m_path);
    if (!error.empty()) {
      EXPECT_THAT(error, testing::AnyOf("ERR_2003", "ERR_2004", "ERR_2005"));
      return;
    }
    // Counts the files that got past the checks, so that a test can tell whether the walk below
    // ever ran.
    ++m_opened;
    KIVDocument* const document = Open(m_path);
    if (const KIVIContainer_var root = RootOf(document)) {
      for (const KIVISpecObject_var member : root->ListMembersHere("KIVISpecObject")) Walk(member);
    }
    const KIVUnicodeString again = m_folder.File("Again.KIVProcess");
    // Saves to a second path, which later rounds overwrite. The assertion returns from this helper
    // alone, and Repeat then stops because of the failure.
    ASSERT_EQ(KIVDocumentServices::SaveAs(document, again), S_OK);
    Close(document);
    EXPECT_EQ(OpenError(again), "");
  }

  // Throws the results away, as the point is that the calls return. A ring of fathers or
  // references that slipped through the checks could show here as a hang or a crash.
  static void Walk(const Feature& feature) {
    feature->GetRootFather();
    feature->GetStartUp();
    const KIVISpecAttrAccess_var values = feature.Values();
    const std::unique_ptr<KIVListValKIVISpecAttrKey_var> keys(values ? values->ListAttrKeys()
                                                                     : nullptr);
    if (!keys) return;
    for (const KIVISpecAttrKey_var& key : *keys) {
      // List positions start at 1, so a size of 0 skips the attribute. The three getters are
      // called whatever the kind of the attribute, so a getter that does not fit the kind has to
      // cope with it.
      for (int position = values->GetListSize(key); position > 0; --position) {
        values->GetObject(key, position);
        values->GetString(key, position);
        values->GetLink(key, position);
      }
    }
  }

  // Declared before m_path, whose initializer uses it; members are initialized in the order of
  // their declaration.
  const TemporaryFolder m_folder;
  const KIVUnicodeString m_path = m_folder.File("A.KIVProcess");
  std::string m_bytes, m_content;
  KIVFileRows m_rows;
  int m_opened = 0;
};

TEST_F(AnyBytes, EachFaultOfAFileHasItsError) {
  namespace fs = std::filesystem;
  const fs::path file = m_path.ConvertToChar();
  const auto sql = [&](const char* text) { return [=, this] { RunSql(m_path, text); }; };
  const auto rows = [&](std::function<void(KIVFileRows&)> change) {
    // Changes a copy, so m_rows stays sound for the next case. Captures by value, because the
    // returned function outlives this call and its parameter.
    return [=, this] {
      KIVFileRows changed = m_rows;
      change(changed);
      Write(changed);
    };
  };
  // Harm is applied to a freshly written sound file, and an empty error means that it must still
  // open. Cases made with sql leave the old sum, so changing a row there is a wrong sum; cases
  // made with rows get a right sum, so the changed value itself must be noticed. The journal case
  // leaves a second file behind that the loop does not remove, so keep it last.
  const struct {
    const char *what, *error;
    std::function<void()> harm;
  } cases[] = {
      {"sound", "", [] {}},
      {"no file", "ERR_2002", [&] { fs::remove(file); }},
      {"a folder", "ERR_2002", [&] { fs::remove(file), fs::create_directory(file); }},
      {"a pipe", "ERR_2002", [&] { fs::remove(file), mkfifo(file.c_str(), 0600); }},
      {"empty", "ERR_2003", [&] { Write(""); }},
      {"text", "ERR_2003", [&] { Write(std::string(5000, 'x')); }},
      {"another application", "ERR_2003", sql("PRAGMA application_id = 5")},
      {"another type", "ERR_2003", rows([](auto& r) { r.document.type = "KIVShape"; })},
      {"newer version", "ERR_2004", sql("PRAGMA user_version = 2")},
      {"older flag", "", rows([](auto& r) { r.containers.back().flags = "First\n"; })},
      {"newer flag", "ERR_2004", rows([](auto& r) { r.containers.back().flags += "Third\n"; })},
      {"half a header", "ERR_2005", [&] { Write(m_bytes.substr(0, 50)); }},
      {"a page short", "ERR_2005", [&] { Write(m_bytes.substr(0, m_bytes.size() - 4096)); }},
      {"a byte short", "ERR_2005", [&] { Write(m_bytes.substr(0, m_bytes.size() - 1)); }},
      {"wrong sum", "ERR_2005", sql("UPDATE document SET modified = 1")},
      {"table missing", "ERR_2005", sql("DROP TABLE pointed")},
      {"a trigger", "ERR_2005", sql("CREATE TRIGGER t DELETE ON block BEGIN SELECT 1; END")},
      {"an endless view", "ERR_2005",
       sql("DROP TABLE block; CREATE VIEW block(no, features) AS "
           "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i FROM n) SELECT i, i FROM n")},
      {"no containers", "ERR_2005", rows([](auto& r) { r.containers.clear(); })},
      {"one identifier twice", "ERR_2005",
       rows([](auto& r) { r.containers[1].identifier = r.containers[2].identifier; })},
      {"no UUID", "ERR_2005", rows([](auto& r) { r.containers[0].uuid = "none"; })},
      {"pointed document missing", "ERR_2005", rows([](auto& r) { r.pointed.clear(); })},
      {"next number in use", "ERR_2005", rows([](auto& r) { r.document.next = 2; })},
      {"next number too large", "ERR_2005", rows([](auto& r) { r.document.next = 1LL << 40; })},
      {"block cut short", "ERR_2005", rows([](auto& r) { r.blocks[0].features.pop_back(); })},
      {"a journal that names another file", "ERR_2005",
       [&] { m_folder.Write("A.KIVProcess-journal", "B\xd9\xd5\x05\xf9\x20\xa1\x63\xd7"); }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // The previous case may have left a folder or a pipe at this path, and writing into a pipe
    // without a reader would block. Removing a path that does not exist is no error.
    fs::remove(file);
    Write(m_bytes);
    c.harm();
    EXPECT_EQ(OpenError(m_path), c.error);
  }
}

TEST_F(AnyBytes, RecordsThatMakeNoSenseAreDamage) {
  using Record = KIVFeatureRecord;
  // Static, so that the lambdas in the table can use it without a capture and still convert to
  // plain function pointers. The attribute must exist in the record, since the search result is
  // dereferenced unchecked.
  static const auto value = [](Record& record, std::string_view name) -> KIVRecordValue& {
    return *std::ranges::find(record.values, name, [](auto& v) { return v.attribute.name; });
  };
  static const auto target = [](Record& record, std::string_view name) -> std::uint32_t& {
    // The field first is an index into the pointers of the record, so this is the number that the
    // first pointer of the attribute leads to.
    return record.pointers[value(record, name).first].number;
  };
  // The cases count on no record having the number 99. The three parameters are the records named
  // thing, part and instance, in that order.
  const struct {
    const char* what;
    void (*harm)(Record& thing, Record& part, Record& instance);
  } cases[] = {
      {"its own reference", [](Record&, Record&, Record& i) { i.reference.number = i.id.number; }},
      {"a ring of references",
       [](Record& t, Record&, Record& i) { t.flags = 0, t.reference.number = i.id.number; }},
      {"a ring of fathers",
       [](Record& t, Record& p, Record&) {
         // Part also gets a Parts value that points back at thing, so the new father does hold its
         // child and the ring remains as the thing to notice.
         t.father = p.id.number;
         p.values.push_back(value(t, "Parts"));
         // Must come before the pointer is added: if part has one pointer, first becomes 1 and the
         // new pointer lands at index 1.
         p.values.back().first = p.pointers.size();
         p.pointers.push_back({t.id.number});
       }},
      {"dangling reference", [](Record&, Record&, Record& i) { i.reference.number = 99; }},
      {"dangling father", [](Record& t, Record&, Record&) { t.father = 99; }},
      {"dangling pointer", [](Record& t, Record&, Record&) { target(t, "Pointer") = 99; }},
      {"owned twice", [](Record& t, Record& p, Record&) { target(t, "Part") = p.id.number; }},
      {"father does not hold it", [](Record& t, Record&, Record& i) { i.father = t.id.number; }},
      {"a link is owned",
       [](Record& t, Record&, Record&) { value(t, "Part").first = value(t, "Link").first; }},
      {"unknown kind", [](Record& t, Record&, Record&) { value(t, "Pointer").attribute.kind = 3; }},
      {"one attribute twice",
       [](Record& t, Record&, Record&) { t.values.push_back(value(t, "Text")); }},
      {"one number twice", [](Record& t, Record& p, Record&) { p.id = t.id; }},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    KIVFileRows rows = m_rows;
    ChangeRecords(rows, [&](std::vector<Record>& records) {
      const auto named = [&](const char* name) -> Record& {
        // All three names must occur in the first block, as the result is dereferenced unchecked.
        // The references stay valid because a case changes records but not the vector that holds
        // them.
        return *std::ranges::find(records, KIVUnicodeString(name), &Record::name);
      };
      c.harm(named("thing"), named("part"), named("instance"));
    });
    Write(rows);
    // The sum was written to match the changed rows, so it cannot be what gives the file away.
    EXPECT_EQ(OpenError(m_path), "ERR_2005");
  }
}

TEST_F(AnyBytes, TwoFilesWhoseLinksLeadInARingOpen) {
  // In each, one feature is made from a copy below that of the other.
  const KIVUnicodeString paths[] = {m_folder.File("X.KIVProcess"), m_folder.File("Y.KIVProcess")};
  for (const KIVUnicodeString& path : paths) {
    KIVDocument* const document = NewDocument(path);
    const Feature model = NewThing(document, "model");
    model.Set("Parts", NewThing(document, "part"));
    // The instance gets its own copy of the part at Parts 1, and that copy is what the other file
    // will link to.
    model->Instanciate("instance", nullptr);
  }
  const auto linkToCopy = [](const KIVUnicodeString& path) {
    return KIVILinkableObject_var(Member(Open(path), "instance").At("Parts", 1))->GetName_B(0);
  };
  // Crosswise: the feature in X gets the link to the copy in Y, and the other way round. Both
  // links are taken before either reference changes.
  const _SEQUENCE_octet links[] = {linkToCopy(paths[1]), linkToCopy(paths[0])};
  for (const KIVUnicodeString& path : paths) Save(Open(path));
  for (const int i : {0, 1}) {
    // Starts each file with an empty session, so the document changed in the first pass is not
    // still open when the second half of the ring is written.
    KIVResetSession();
    ASSERT_EQ(Member(Open(paths[i]), "instance")->SetSequenceReference(links[i]), S_OK);
    Save(Open(paths[i]));
  }

  KIVResetSession();
  for (const KIVUnicodeString& path : paths) {
    // The instance in X is made from a copy below the instance in Y, which is made from a copy
    // below the instance in X. Neither copy can come about before the other, so the expected end
    // is no reference instead of an endless search.
    EXPECT_FALSE(Member(Open(path), "instance")->GetReference());
  }
}

TEST_F(AnyBytes, AFileThatNamesDocumentsWithoutEndStillTellsWhoseItIs) {
  constexpr std::size_t kPageSize = 4096;
  // SQLite numbers pages from 1, so page root starts at byte (root - 1) * kPageSize.
  const std::size_t root =
      KIVSqliteDatabase(m_path.ConvertToChar())
          .QueryInteger("SELECT rootpage FROM sqlite_schema WHERE name = 'pointed'");
  const std::size_t count = m_bytes.size() / kPageSize;
  const std::string rows = m_bytes.substr((root - 1) * kPageSize, kPageSize);
  // An inner page that leads 500 times to the same one.
  const auto pageOver = [](std::size_t child) {
    std::string page("\5\0\0\1\xf4\xf\0\0\0\0\0", 11);
    page += static_cast<char>(child);
    // The 500 entries all name one cell at 0xf00, whose child number ends at 0xf03 below. They
    // take 1000 bytes after a header of 12, so they stay clear of that cell.
    for (int cell = 0; cell < 500; ++cell) page.append("\xf\0", 2);
    page.resize(kPageSize);
    page[0xf03] = static_cast<char>(child);
    return page;
  };
  // With 10 pages, the inner page becomes page 11 and leads to page 12, the copy of the original
  // rows. The old root is then replaced by an inner page that leads to page 11.
  std::string bytes = m_bytes + pageOver(count + 2) + rows;
  bytes.replace((root - 1) * kPageSize, kPageSize, pageOver(count + 1));
  // The low byte of the page count in the database header, which has to include the two new pages.
  // It and the child numbers are written as one byte, so count + 2 must stay below 256.
  bytes[31] = static_cast<char>(count + 2);
  Write(bytes);

  const KIVFileHead head = KIVPeekAtFile(m_path.ConvertToChar());
  EXPECT_EQ(head.document.uuid, m_rows.document.uuid);
  // Each inner page leads to its child 501 times, through 500 cells and the rightmost pointer, so
  // a full scan would read the same rows page 501 * 501 = 251001 times. The bound shows that
  // reading stops long before.
  EXPECT_LT(head.pointed.size(), bytes.size() / 16);
  EXPECT_EQ(OpenError(m_path), "ERR_2005");
}

TEST_F(AnyBytes, FlippedBitsNeverChangeTheContent) {
  Repeat(300, [&](std::mt19937& random) {
    std::string bytes = m_bytes;
    for (int flips = 1 + random() % 3; flips > 0; --flips) {
      // Most of a small file is empty, and of no interest.
      std::size_t at = random() % bytes.size();
      while (bytes[at] == 0 && random() % 20 != 0) at = random() % bytes.size();
      // Flips one of the eight bits. Two flips can hit the same bit and cancel out, which is fine
      // because an unchanged file has to give the same content.
      bytes[at] ^= 1 << random() % 8;
    }
    // One round in ten also cuts the file to between 0 and size - 1 bytes.
    if (random() % 10 == 0) bytes.resize(random() % bytes.size());
    Write(bytes);
    if (const std::string error = OpenError(m_path); error.empty()) {
      EXPECT_EQ(Everything(Open(m_path)), m_content);
    } else {
      EXPECT_THAT(error, testing::AnyOf("ERR_2003", "ERR_2004", "ERR_2005"));
    }
  });
}

/// Changes one thing that ties records together.
void Rewire(std::vector<KIVFeatureRecord>& records, std::mt19937& random) {
  // The remainder needs a divisor above zero, so callers must not pass an empty list.
  const auto any = [&](auto& items) -> auto& { return items[random() % items.size()]; };
  // Both may be the same record, which is how a record comes to be its own father or reference.
  KIVFeatureRecord &record = any(records), &other = any(records);
  switch (random() % 7) {
    case 0:
      record.flags ^= 1 << random() % 8;
      break;
    case 1:
      record.father = other.id.number;
      break;
    case 2:
      record.reference = {other.id.number}, record.flags = 0;
      break;
    case 3:
      record.origin = other.id;
      break;
    case 4:
      record.type = other.type, record.container = other.container;
      break;
    case 5:
      if (!record.pointers.empty()) any(record.pointers) = {other.id.number};
      break;
    default:
      if (record.values.empty() || other.values.empty()) break;
      // The kind stays while the name changes, so a record may end up with one name twice or with
      // a name whose kind does not fit.
      any(record.values).attribute.name = any(other.values).attribute.name;
  }
}

TEST_F(AnyBytes, WithARightSumGiveAWholeDocumentOrAnError) {
  Repeat(200, [&](std::mt19937& random) {
    KIVFileRows rows = m_rows;
    // Half the rounds change decoded records, which stay well encoded; the others overwrite one
    // byte of the encoded block, which may break the encoding itself.
    if (random() % 2) {
      ChangeRecords(rows, [&](auto& records) {
        for (int changes = 1 + random() % 3; changes > 0; --changes) Rewire(records, random);
      });
    } else {
      KIVBlob& bytes = rows.blocks[0].features;
      // Half of the new bytes lie between 0 and 15, the rest take the low eight bits of the random
      // number.
      bytes[random() % bytes.size()] = random() % 2 ? random() % 16 : random();
    }
    Write(rows);
    ExpectWholeDocumentOrError();
  });
  // If each changed file were refused, the rounds would pass without walking or saving a single
  // document.
  EXPECT_GT(m_opened, 0) << "nothing got past the checks";
}

}  // namespace
}  // namespace file_test
