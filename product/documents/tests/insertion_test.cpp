// Files become components: the extractors, legacy sessions, checked additions, and a reference that
// moves into a file of its own.

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIDocEnvironment.h"
#include "platform/document/KIVIDocId.h"
#include "platform/document/KIVILinkableObject.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVSession.h"
#include "platform/exchange/KIVLegacyReader.h"
#include "platform/feature/KIVIConnectable.h"
#include "platform/feature/KIVIConnection.h"
#include "platform/feature/KIVIConnector.h"
#include "platform/feature/KIVIExtendable.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/feature/KIVOsmSUHandler.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/representation/KIVShapeServices.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/visualization/KIVIVisProperties.h"
#include "product/documents/KIVPrdCompoAdditionError.h"
#include "product/documents/KIVPrdComponentAdditionInfo.h"
#include "product/documents/KIVPrdDocServices.h"
#include "product/documents/PrdComponentsFromDocuments.h"
#include "product/documents/PrdLegacyLinks.h"
#include "product/interfaces/KIVIAProduct.h"
#include "product/interfaces/KIVIAProducts.h"
#include "product/interfaces/KIVIAccessNumbering.h"
#include "product/interfaces/KIVIBlockMovable.h"
#include "product/interfaces/KIVIPrdComponentFather.h"
#include "product/interfaces/KIVIPrdDiscipline.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIPrdReferenceDocStatus.h"
#include "product/interfaces/KIVIProductFileSelection.h"
#include "product/interfaces/KIVIProductInSession.h"
#include "product/interfaces/KIVIProductNumbering.h"
#include "product/model/KIVPrdSelectionServices.h"
#include "product/model/PrdBags.h"
#include "product/model/PrdImportSwitches.h"
#include "product/model/PrdLists.h"
#include "product/model/PrdRoots.h"
#include "product/naming/KIVNameConflictError.h"
#include "product/testing/NotificationLog.h"
#include "product/testing/TestAssembly.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using Texts = KIVListValKIVUnicodeString;

// Reads the session's reporter from 1 to GetCount, then clears it. A second call therefore returns
// just what was reported since the first, which is how the tests that loop over cases keep one
// case's messages out of the next.
std::vector<std::string> ReportedKeys() {
  const KIVIReporter_var reporter = KIVSession::GetPtrSession();
  std::vector<std::string> keys;
  for (int i = 1; i <= reporter->GetCount(); ++i) keys.push_back(reporter->GetError(i)->GetMsgId());
  reporter->Clear();
  return keys;
}

/// Inserts files as the command of the user does. Answers the error key of each step that failed.
std::vector<std::string> Insert(const TestAssembly& assembly, const KIVIProduct_var& father,
                                const Texts& files) {
  std::vector<std::string> failures;
  // FAILED lets S_FALSE pass as success, so a step that merely had nothing to do leaves no key.
  // ErrorKeyOf has to be asked at once, while the result still stands for this step.
  const auto note = [&](HRESULT result) {
    if (FAILED(result)) failures.push_back(ErrorKeyOf(result));
  };
  const KIVIProductFileSelection_var extractor = KIVNew<KIVObject>("KIVPrdAllFilesExtractor");
  // The two lists run in parallel, one extension per path, and "*" is repeated until they are
  // equally long. They are passed as raw pointers that the callee sets to null, as the expectation
  // below demands, so nothing is deleted here.
  auto *paths = new Texts(files), *extensions = new Texts;
  while (extensions->Size() < files.Size()) extensions->Append("*");
  note(extractor->KeepRecognizedFiles(paths, extensions));
  EXPECT_FALSE(paths || extensions);

  // Starts out null to let the extractor supply the list. TakeList then takes it over for the
  // loop, which also has to cope with a failed extraction, since a failure is noted and does not
  // end the function.
  KIVListValKIVBaseUnknown_var* references = nullptr;
  note(extractor->ExtractProducts(assembly.Container(), father, references));
  for (const KIVIAProduct_var reference : TakeList(references)) {
    KIVIAProduct_var component;
    // A reference that is refused is noted and the loop goes on, so the answer can hold several
    // keys, in the order in which the steps failed.
    note(KIVIAProducts_var(father)->AddComponent(reference, component.Out()));
  }
  return failures;
}

std::vector<std::string> Insert(const TestAssembly& assembly, const Texts& files) {
  return Insert(assembly, assembly.Root(), files);
}

// Legacy sessions

std::string BigEndian(std::uint32_t number, int width = 4) {
  // The most significant byte comes first. With width 4 the shifts are 24, 16, 8 and 0; with width
  // 2 they are 8 and 0, so higher bits are dropped and BigEndian(4, 2) gives the bytes 00 04.
  std::string bytes;
  while (width-- > 0) bytes += static_cast<char>(number >> 8 * width);
  return bytes;
}

// Builds a tagged block: the tag, " 1", a length of two bytes and the value filled up with blanks.
// A tag of four letters gives a head of 8 bytes, so "TYPE" with "FILE" takes 16 bytes together.
std::string Block(const std::string& tag, std::string value) {
  // Must come before the resize, because the length written is that of the value without its
  // padding.
  const std::string head = tag + " 1" + BigEndian(value.size(), 2);
  // Rounds up to a multiple of 8: a size of 6 becomes 13 / 8 * 8 = 8, a size of 8 stays 8, and an
  // empty value stays empty.
  value.resize((value.size() + 7) / 8 * 8, ' ');
  return head + value;
}

// Builds the bytes of one link: a head of six 4-byte numbers, then one record. For "Arm" the
// record has five pieces of 16 bytes, 80 in all, which makes the whole link 104 bytes long. Tests
// that overwrite numbers by offset depend on this layout.
std::string LinkTo(const std::string& title) {
  // Written by hand because Block pads with blanks, while this block holds two binary numbers. Its
  // second number, 3, ends up at byte 24 + 32 + 12 = 68 of the link.
  const std::string wide = "WIDE 4" + BigEndian(4, 2) + BigEndian(0) + BigEndian(3);
  const std::string record = std::string(16, '\0') + Block("TYPE", "FILE") + wide +
                             std::string(16, 'x') + Block("TITL", title + "   ");
  // The length of the record is given in units of 8 bytes, 10 for "Arm". That works without a
  // remainder because each piece of the record is a multiple of 8 bytes long.
  return BigEndian(1) + BigEndian(0) + BigEndian(20) + BigEndian(record.size() / 8) + BigEndian(0) +
         BigEndian(0) + record;
}

// An empty optional means that the bytes were refused. The parser gets no more than the bytes
// handed in, so a prefix of a link really ends where it was cut.
std::optional<PrdLegacyLink> Parse(const std::string& bytes) {
  const std::vector<unsigned char> exact(bytes.begin(), bytes.end());  // so sanitizers see its end
  return PrdParseLegacyLink(exact);
}

/// A reader that can only open "Cell.session". Link n has the placements 100 n + 1 and 100 n + 2,
/// at x = 1 and 2.
class CellReader : public KIVLegacyReader {
 public:
  explicit CellReader(std::vector<std::string> links) : m_links(std::move(links)) {}

  // Compares the end of the path, so the folder does not matter. "Other.session" fails here, which
  // gives the tests a session that exists by name but cannot be opened.
  HRESULT Open(const KIVUnicodeString& path) override {
    return path.ToUtf8().ends_with("Cell.session") ? S_OK : E_FAIL;
  }
  // Walks the links from 1 on: 0 asks for the first, and 0 comes back after the last. With two
  // links the walk is 0, 1, 2, 0. The signed ssize keeps the comparison with an int free of
  // conversions.
  int GetNextElement(int element) override { return element < ssize(m_links) ? element + 1 : 0; }
  // Walks the two placements of a link in the same manner. For link 1 the walk is 0, 101, 102, 0;
  // the remainder by 100 tells whether another one follows.
  int GetNextRelated(int element, int related) override {
    return !related ? 100 * element + 1 : related % 100 == 1 ? related + 1 : 0;
  }
  HRESULT GetType(int element, int& type, int& subtype) override {
    // Numbers below 100 are links and the others placements, so a test may pass at most 99 links
    // before the two ranges collide.
    type = element < 100 ? 1003 : 40;
    subtype = 1;
    return S_OK;
  }
  // Accepts link numbers only, since element - 1 is the index into m_links; a placement such as
  // 101 would be out of range. The pointer handed out belongs to the reader and is valid as long
  // as the reader lives.
  HRESULT GetData(int element, int, const unsigned char*& bytes, int& length) override {
    bytes = reinterpret_cast<const unsigned char*>(m_links[element - 1].data());
    length = static_cast<int>(m_links[element - 1].size());
    return S_OK;
  }
  HRESULT GetDefinition(int element, double values[12], int& flag) override {
    // The first nine values are the three unit axes, so nothing is turned, and the last three are
    // the position. Element 102 gives 102 % 100 = 2, hence x = 2.
    const double placement[12] = {1, 0, 0, 0, 1, 0, 0, 0, 1, double(element % 100), 0, 0};
    std::copy_n(placement, 12, values);
    flag = 1;
    return S_OK;
  }
  void Close() override {}

 private:
  // Constant so that the pointers from GetData cannot be invalidated by a change to the list.
  const std::vector<std::string> m_links;
};

// Gives models a unit through an extension of "modelRoot", so the tests can tell a scaled position
// from one that was copied as it is.
class TestModelUnit : public KIVIUnitInfo {
  KIV_CLASS(TestModelUnit)

 public:
  // With this factor the placements at x = 1 and 2 are expected at 10 and 20 in the dumps.
  double GetUnitFactor() override { return 10; }
};
KIV_DEFINE_CLASS(TestModelUnit, KIVBaseUnknown, KIVCodeExtension, "modelRoot")
KIV_TIE(KIVIUnitInfo, TestModelUnit)

class Insertion : public testing::Test {
 protected:
  // Puts Pump.KIVProduct, Bolt.KIVPart, Nut.KIVPart and an empty Arm.model into the folder. Saving
  // the pump also writes its bolt, which later tests insert as a file of its own.
  Insertion() {
    const TestAssembly pump("Pump");
    pump.Add(pump.Root(), TestPart("Bolt"));
    pump.Save(folder);
    TestPart("Nut").Save(folder);
    // Closes what was just built, so that the tests start from the files and not from documents
    // still in the session.
    CloseAllDocuments();
    folder.Write("Arm.model", "");
  }

  // Declared before the application, so it is built first and removed last; the files are still
  // there while the application is torn down.
  TemporaryFolder folder;
  TestApplication application;
};

// The dump lists product, part, session and shape file, although the files are given in the
// opposite kind of order and one extension is in capitals. The order of the children thus comes
// from the kind of file, not from the choice.
TEST_F(Insertion, TakesAMixedChoiceAndKeepsItThroughUndoAndReopen) {
  KIVLegacyReader::SetReader(KIVNew<CellReader>(std::vector{LinkTo("Arm")}));
  const TestAssembly line("Line");
  const Texts files{folder.Write("Fence.CGR", ""), folder.File("Cell.session"),
                    folder.File("Pump.KIVProduct"), folder.File("Nut.KIVPart")};
  // The whole insertion is one command, which is why a single Undo below has to bring back the
  // empty assembly.
  application.Do([&] { EXPECT_THAT(Insert(line, files), IsEmpty()); });
  const std::string expected =
      "Line\n  Pump.1\n    Bolt.1\n  Nut.1\n  Cell.1\n    Arm.1 at 10 0 0\n    Arm.2 at 20 0 0\n"
      "  Fence.1\n";
  EXPECT_EQ(line.Dump(), expected);
  line.Undo();
  EXPECT_EQ(line.Dump(), "Line\n");
  line.Redo();
  // Comes after Redo, so it is the restored state that is written and read again, including the
  // placements and the links to shapes checked below.
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), expected);
  EXPECT_EQ(line.Find("Fence.1")->IsAssociatedToShape("Any"), S_OK);
  EXPECT_EQ(line.Find("Cell.1/Arm.2")->IsAssociatedToShape("Any"), S_OK);
}

// "Gate!2" and "Gate:2" both turn into "Gate_2", so the instance numbers .1 and .2 must keep them
// apart. In the session, "Arm" and "Arm:2" have two placements each, which makes four children.
// The names are read after a reopen to show that they can be stored.
TEST_F(Insertion, FindsANameForWhatIsCalledLikeTwoStepsOfAPath) {
  KIVLegacyReader::SetReader(KIVNew<CellReader>(std::vector{LinkTo("Arm"), LinkTo("Arm:2")}));
  const TestAssembly line("Line");
  const Texts files{folder.Write("Gate!2.cgr", ""), folder.Write("Gate:2.cgr", ""),
                    folder.File("Cell.session")};
  EXPECT_THAT(Insert(line, files), IsEmpty());
  line.Reopen(folder);
  EXPECT_THAT(ChildNamesOf(line.Root()), ElementsAre("Cell.1", "Gate_2.1", "Gate_2.2"));
  EXPECT_THAT(ChildNamesOf(line.Find("Cell.1")),
              ElementsAre("Arm.1", "Arm.2", "Arm_2.1", "Arm_2.2"));
}

TEST_F(Insertion, GoesOnPastFilesThatCannotBeUsed) {
  // The second link carries the name of the session itself; it matters just for the last check of
  // this test.
  KIVLegacyReader::SetReader(KIVNew<CellReader>(std::vector{LinkTo("Arm"), LinkTo("Cell")}));
  // Read as text so that its first third can be written as a damaged product.
  const std::string pump = folder.Read("Pump.KIVProduct");
  // The path makes a folder whose own name ends in .KIVProduct, so the extension alone would take
  // it for a document.
  folder.Write("Folder.KIVProduct/inside", "");
  // Failures are keys returned by a step; reported are keys left in the session's reporter. Both
  // are empty for a file that is passed over silently. In Plant.wrl the word starts at byte 4090
  // and ends at 4100, so it lies across byte 4096, a common buffer size.
  const struct {
    KIVUnicodeString file;
    std::vector<std::string> failures, reported;
  } cases[] = {
      {folder.File("Missing.KIVPart"), {}, {"ProductERR_906"}},
      {folder.File("Folder.KIVProduct"), {}, {}},
      {folder.Write("Cut.KIVProduct", pump.substr(0, pump.size() / 3)), {}, {}},
      {folder.Write("Notes.xyz", ""), {"ProductERR_4"}, {}},
      {folder.Write("Plant.wrl", std::string(4090, '#') + "KIVAssembly"), {"ProductERR_4"}, {}},
      {folder.File("Other.session"), {}, {"ProductERR_30"}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.file);
    const TestAssembly line("Line");
    // The good part comes second, so its presence in the dump proves that the bad file before it
    // did not end the insertion.
    EXPECT_EQ(Insert(line, {c.file, folder.File("Nut.KIVPart")}), c.failures);
    EXPECT_EQ(ReportedKeys(), c.reported);
    EXPECT_EQ(line.Dump(), "Line\n  Nut.1\n");
    CloseAllDocuments();
  }

  const TestAssembly line("Line");
  // The same session that was merely reported beside a usable file is returned as a failure when
  // it is the sole choice.
  EXPECT_THAT(Insert(line, {folder.File("Other.session")}), ElementsAre("ProductERR_30"));
  // This session file links to itself.
  EXPECT_THAT(Insert(line, {folder.File("Cell.session")}), IsEmpty());
  // The link to "Cell" adds no child, which keeps the session from containing itself without end.
  EXPECT_THAT(ChildNamesOf(line.Find("Cell.1")), ElementsAre("Arm.1", "Arm.2"));
}

// Unlike the unusable files in the test before, a file that would contain itself stops the
// insertion: one key comes back, and the unchanged dump shows that the nut listed after it was not
// added either.
TEST_F(Insertion, RefusesAFileIntoItselfAndHoldsBackThoseAfterIt) {
  const TestAssembly pump = TestAssembly::Open(folder.File("Pump.KIVProduct"));
  EXPECT_THAT(Insert(pump, {pump.Path(), folder.File("Nut.KIVPart")}),
              ElementsAre("ProductERR_35"));
  EXPECT_EQ(pump.Dump(), "Pump\n  Bolt.1\n");
}

TEST_F(Insertion, SurvivesFlippedBits) {
  const std::string nut = folder.Read("Nut.KIVPart");
  // Takes at most 61 samples spread over the file. For 6100 bytes the step is 6100 / 61 + 1 = 101,
  // and the + 1 keeps the step above zero for short files.
  for (std::size_t at = 0; at < nut.size(); at += nut.size() / 61 + 1) {
    std::string damaged = nut;
    // The bit varies with the position: byte 101 has bit 101 % 8 = 5 flipped.
    damaged[at] ^= static_cast<char>(1 << at % 8);
    const TestAssembly line("Line");
    // The answer is ignored because damage may or may not be noticed. The test asks just that the
    // program survives and that one file yields no more than one component.
    Insert(line, {folder.Write("Damaged.KIVPart", damaged)});
    EXPECT_LE(line.Root()->GetChildrenCount(), 1);
    // The next round writes to the same path, so the document read from it must not stay open.
    CloseAllDocuments();
  }
}

// A part number has to be unique over the whole assembly, not just below the receiving product.
// The skid holds no bolt, yet it refuses one because the line above it does. The pump is refused
// for the bolt that it contains.
TEST_F(Insertion, RefusesAPartNumberThatTheWholeAssemblyHasAndLeavesNoTrace) {
  const TestAssembly line("Line"), skid("Skid");
  line.Add(line.Root(), skid);
  line.Add(line.Root(), TestPart("Bolt"));
  for (const TestAssembly* receiving : {&line, &skid}) {
    for (const char* file :
         {"Pump.KIVProduct", "Bolt.KIVPart"}) {  // the pump brings the bolt along
      EXPECT_THAT(Insert(*receiving, {folder.File(file)}), ElementsAre("ProductERR_34"));
    }
  }
  EXPECT_EQ(line.Dump(), "Line\n  Skid.1\n  Bolt.1\n");
  // After four refused insertions, a new component still gets the first instance name and its
  // plain part number, so the refusals used up neither.
  EXPECT_EQ(NameOf(line.Add(line.Root(), "Pump")), "Pump.1");
  EXPECT_EQ(line.Find("Pump.1")->GetPartNumber(), "Pump");
}

// The father here is an instance, not the root of a document. Its part number must be released
// along with it: once the instance is removed, a different part called "Bolt" goes into the root.
TEST_F(Insertion, BelowAnInstanceTakesAPartNumberNoLongerThanThatIsThere) {
  const TestAssembly line("Line"), skid("Skid");
  const KIVIProduct_var shown = line.Add(line.Root(), skid);
  EXPECT_THAT(Insert(line, shown, {folder.File("Bolt.KIVPart")}), IsEmpty());
  EXPECT_EQ(line.Dump(), "Line\n  Skid.1\n    Bolt.1\n");
  line.Remove(shown);
  line.Add(line.Root(), TestPart("Bolt"));
}

TEST_F(Insertion, SucceedsOnceAPartNumberConflictIsRepaired) {
  const TestAssembly line("Line");
  line.Add(line.Root(), TestPart("Bolt"));
  const TestAssembly pump = TestAssembly::Open(folder.File("Pump.KIVProduct"));
  KIVIAProduct_var added;
  // Turns the result code into the error object behind it, which holds the number in conflict. For
  // the product the user sees only its own name, so the test checks that the bolt inside it is the
  // one named.
  const KIVNameConflictError_var conflict = KIVError::KIVGetLastError(
      KIVIAProducts_var(line.Root())->AddComponent(KIVIAProduct_var(pump.Root()), added.Out()));
  ASSERT_TRUE(conflict);
  EXPECT_EQ(conflict->GetConflictualName(), "Bolt");

  // The extractor leaves conflicts to its caller, who finds them among the joined part numbers.
  KIVIProductFileSelection_var extractor;
  Must(KIVPrdSelectionServices::GetExtractor("Products", extractor.Out()));
  auto *paths = new Texts{pump.Path()}, *extensions = new Texts{"KIVProduct"};
  Must(extractor->KeepRecognizedFiles(paths, extensions));
  // Here the caller passes a list of its own by pointer, whereas Insert passes null and receives
  // one.
  KIVListValKIVBaseUnknown_var roots, *output = &roots;
  Must(extractor->ExtractProducts(line.Container(), line.Root(), output));
  // The extraction succeeded and no component was added, yet the conflict is found, because the
  // pump's part numbers have already been joined with those of the line.
  EXPECT_EQ(KIVPrdDocServices::CheckAndReportPartNumberConflicts(line.Document()), E_FAIL);
  const KIVIReporter_var reporter(KIVSession::GetPtrSession());
  ASSERT_EQ(reporter->GetCount(), 1);
  EXPECT_THAT(reporter->GetError(1)->GetNLSMessage().ConvertToChar(),
              testing::AllOf(testing::HasSubstr("Bolt"),
                             testing::HasSubstr(folder.File("Bolt.KIVPart").ConvertToChar())));
  EXPECT_THAT(ReportedKeys(), ElementsAre("ProductERR_34"));

  // Changes the part number but not the instance name, so the final dump shows the instance as
  // "Bolt.1 (Screw)".
  pump.Find("Bolt.1")->SetPartNumber("Screw");
  EXPECT_THAT(Insert(line, {pump.Path()}), IsEmpty());
  EXPECT_EQ(KIVPrdDocServices::CheckAndReportPartNumberConflicts(line.Document()), S_OK);
  EXPECT_EQ(line.Dump(), "Line\n  Bolt.1\n  Pump.1\n    Bolt.1 (Screw)\n");
}

TEST_F(Insertion, MakesAnOpenDocumentReadOnlyWhenAsked) {
  const TestAssembly line("Line"), pump = TestAssembly::Open(folder.File("Pump.KIVProduct"));
  // Holds the switch at 1 for the length of this test and then puts the old value back, so other
  // tests do not see it.
  const KIVScopedValue readOnly(kivPrdReadOnlyImportedDoc, 1);
  // The insertion counts as a success; that an open document became read-only is told through the
  // reporter.
  EXPECT_THAT(Insert(line, {pump.Path()}), IsEmpty());
  EXPECT_TRUE(pump.Document()->IsReadOnly());
  EXPECT_THAT(ReportedKeys(), ElementsAre("ProductERR_930"));
}

TEST_F(Insertion, FindsTheExtractorForADocumentIdentifier) {
  const TestAssembly line("Line");
  // Answers the result together with the product's name, or an empty name if there is no product.
  // Getting the identifier must succeed even for a file that does not exist, so a failure there
  // shows up in the extraction.
  const auto extract = [&](const char* file, KIVUnicodeString type) {
    KIVIDocId_var id;
    Must(line.Document()->GetDocEnvironment()->GetDocId(folder.File(file), "", id));
    KIVIProduct_var product;
    const HRESULT result =
        ExtractProductFromDocId(id, type, line.Container(), line.Root(), product);
    return std::pair(result, product ? NameOf(product) : "");
  };
  EXPECT_THAT(extract("Nut.KIVPart", "KIVPart"), testing::Pair(S_OK, "Nut"));
  // The second request for the same file gives the same product with S_FALSE, so callers must not
  // take S_OK as the sole sign of success.
  EXPECT_THAT(extract("Nut.KIVPart", "KIVPart"), testing::Pair(S_FALSE, "Nut"));
  EXPECT_THAT(extract("Pump.KIVProduct", "unknown"), testing::Pair(S_OK, "Pump"));
  EXPECT_THAT(extract("Arm.model", "model"), testing::Pair(S_OK, "Arm"));
  EXPECT_THAT(extract("Missing.KIVPart", "KIVPart"), testing::Pair(E_FAIL, ""));
  // The switch is back at 0 after the extractions, the failed one included.
  EXPECT_EQ(kivPrdSkipFileMenuPanels, 0);

  KIVUnicodeString method;
  EXPECT_EQ(KIVPrdSelectionServices::GetMethod("Part documents", "KIVPart", method), S_OK);
  EXPECT_EQ(method, "Parts");
  // The extension has to fit the title as well: "cgr" is not accepted under "Part documents".
  EXPECT_EQ(KIVPrdSelectionServices::GetMethod("Part documents", "cgr", method), E_FAIL);
}

TEST(LegacyLinks, AreNeverReadOutsideTheirData) {
  const std::string link = LinkTo("Arm");
  ASSERT_TRUE(Parse(link));
  EXPECT_EQ(Parse(link)->title, "Arm   ");
  // Tries each proper prefix from 0 to 103 bytes of the 104; a link that lacks even its last byte
  // must be refused.
  for (std::size_t size = 0; size < link.size(); ++size) EXPECT_FALSE(Parse(link.substr(0, size)));
  // The record count, the record's length and offset, and the count of the wide block.
  for (const int at : {0, 12, 16, 68}) {
    // The largest signed value, the smallest one and all bits set. They upset code that reads the
    // numbers as signed, adds an offset or multiplies a length by 8 in 32 bits.
    for (const std::uint32_t number : {0x7FFFFFFFu, 0x80000000u, 0xFFFFFFFFu}) {
      EXPECT_FALSE(Parse(std::string(link).replace(at, 4, BigEndian(number)))) << at;
    }
  }
  // Flips each of the 8 * 104 = 832 bits in turn. Some flips still leave a readable link, so the
  // test limits the title instead of demanding a refusal; the record itself is 80 bytes long.
  for (std::size_t bit = 0; bit < 8 * link.size(); ++bit) {
    std::string damaged = link;
    damaged[bit / 8] ^= static_cast<char>(1 << bit % 8);
    EXPECT_LE(Parse(damaged).value_or(PrdLegacyLink()).title.size(), 80u);
  }
}

TEST(ComponentFather, StopsOrGoesOnAfterAnObjectionAndAnnouncesOnRequest) {
  for (const bool goesOn : {false, true}) {
    TestApplication application;
    const TestAssembly line("Line"), pump("Pump"), valve("Valve");
    const KIVIPrdComponentFather_var father = line.Root();
    // The flag decides whether the additions go on after an objection. Both settings run through
    // the same checks, and just the valve makes the difference.
    KIVPrdComponentAdditionInfo info(0, goesOn);
    KIVListValKIVBaseUnknown_var added;
    // A container is no product, so the call is refused as a whole. The pump in front of it is not
    // added either, as the later dump with a single Pump.1 shows.
    EXPECT_EQ(father->AddComponents({pump.Root(), line.Container()}, added, info), E_INVALIDARG);

    // Created after the refused call, so it records just the additions that follow.
    const NotificationLog log;
    application.Do([&] {
      // The line cannot go into itself, and it stands between two good components to separate
      // stopping from going on. The call still succeeds; the objection is found in info.
      Must(father->AddComponents({pump.Root(), line.Root(), valve.Root()}, added, info));
      Must(father->NotifyComponentsAdded(added));
    });
    EXPECT_EQ(line.Dump(), goesOn ? "Line\n  Pump.1\n  Valve.1\n" : "Line\n  Pump.1\n");
    EXPECT_THAT(log.Lines(), ElementsAre("KIVPrdMultiImportNotif Line", "end"));
    EXPECT_EQ(info.GetResult(), PrdSomeAdded);
    KIVListPtrKIVPrdCompoAdditionError objections;
    info.GetAdditionErrors(objections);
    ASSERT_EQ(objections.Size(), 1);
    KIVBaseUnknown_var refused;
    objections[1]->GetObject(refused);
    EXPECT_EQ(refused, line.Root());

    // "Hall" is made inside the document of the plant and is not the root of a document, so
    // another assembly cannot take its reference as a component.
    const KIVIProduct_var inner = TestAssembly::Add(TestAssembly("Plant").Root(), "Hall");
    KIVIProduct_var none;
    EXPECT_EQ(father->AddComponent(inner->GetReferenceProduct(), none, info), E_FAIL);
    CloseAllDocuments();
  }
}

// GetStatus fills in the status and still answers E_NOTIMPL, so its result must not be read as a
// failure. The tests see 2 for a reference kept in its father's document and 1 for one with a
// document of its own.
int StatusOf(const KIVIPrdReferenceDocStatus_var& product) {
  int status = 0;
  EXPECT_EQ(product->GetStatus(&status), E_NOTIMPL);
  return status;
}

TEST(Externalize, MovesAReferenceIntoItsOwnDocumentAndEveryInstanceFollows) {
  for (const char* const renames : {"0", "1"}) {
    // Both values must lead to the same outcome, and the value must be unchanged after the call.
    const ScopedEnv wish("ChangeNameOnReplace", renames);
    TemporaryFolder folder;
    TestApplication application;
    const TestAssembly line("Line");
    // The pump gets three instances: one placed at x = 1, one renamed at x = 2 and one inside
    // another component. The bolt goes into the shared reference, so it shows up below each of
    // them.
    const KIVIProduct_var pump = Place(line.Add(line.Root(), "Pump"), 1, 0, 0);
    Place(line.Add(pump->GetReferenceProduct(), "Bolt"), 0, 0, 5);
    Must(Place(line.Add(line.Root(), pump), 2, 0, 0)->SetPrdInstanceName("Spare"));
    line.Add(line.Add(line.Root(), "Cell"), pump);
    const std::string before = line.Dump();

    KIVIProduct_var root;
    // An ASSERT inside a lambda leaves just the lambda, so the checks after it still run when it
    // fails.
    application.Do(
        [&] { ASSERT_EQ(KIVIPrdReferenceDocStatus_var(pump)->Externalize(root), S_OK); });
    EXPECT_EQ(line.Dump(), before);
    EXPECT_STREQ(KIVGetEnv("ChangeNameOnReplace"), renames);
    for (const char* const path : {"Pump.1", "Spare", "Cell.1/Pump.1"}) {
      EXPECT_EQ(line.Find(path)->GetReferenceProduct(), root) << path;
    }
    // The reference now has its own document, so asking through another instance is refused as an
    // invalid argument.
    EXPECT_EQ(KIVIPrdReferenceDocStatus_var(line.Find("Spare"))->Externalize(root), E_INVALIDARG);

    EXPECT_EQ(KIVPrdDocServices::CheckAndReportPartNumberConflicts(line.Document()), S_OK);

    // Kept because, after Undo, no instance leads to the new document any more, while its dirty
    // flag still has to be checked.
    const KIVDocument* const made = PrdDocumentOf(line.Find("Spare")->GetReferenceProduct());
    line.Undo();
    EXPECT_EQ(line.Dump(), before);
    EXPECT_EQ(StatusOf(line.Find("Spare")), 2);
    EXPECT_FALSE(made->GetDirty()) << "to save all would write it";
    line.Redo();
    line.Reopen(folder);
    EXPECT_TRUE(folder.Has("Pump.KIVProduct"));
    EXPECT_EQ(line.Dump(), before);
    EXPECT_EQ(StatusOf(line.Find("Spare")), 1);
    CloseAllDocuments();
  }
}

TEST(Externalize, KeepsWhatIsParticularToEachInstance) {
  // Four changes on three instances make twelve runs. A change at an instance concerns that
  // instance alone; one at the reference shows in every instance. The flexible case moves the bolt
  // in one instance, away from its place at 0 0 5 in the reference.
  const std::pair<const char*, std::function<void(const KIVIProduct_var&)>> cases[] = {
      {"inactive", [](auto& pump) { Must(KIVIPrdGhost_var(pump)->Deactivate()); }},
      {"inactive below",
       [](auto& pump) { Must(KIVIPrdGhost_var(FindBelow(pump, "Bolt.1"))->Deactivate()); }},
      {"inactive in the reference",
       [](auto& pump) {
         Must(KIVIPrdGhost_var(FindBelow(pump->GetReferenceProduct(), "Nut.1"))->Deactivate());
       }},
      {"flexible",
       [](auto& pump) {
         KIVIBlockMovable_var(pump)->MakeSoftAssembly(nullptr);
         Place(FindBelow(pump, "Bolt.1"), 0, 7, 0);
       }},
  };
  for (const auto& [what, change] : cases) {
    for (const char* const changed : {"Pump.1", "Pump.2", "Line.1/Pump.2"}) {
      SCOPED_TRACE(std::string(changed) + " " + what);
      TemporaryFolder folder;
      TestApplication application;
      const TestAssembly plant("Plant"), line("Line");
      const KIVIProduct_var pump = line.Add(line.Root(), "Pump")->GetReferenceProduct();
      Place(line.Add(pump, "Bolt"), 0, 0, 5);
      line.Add(pump, TestPart("Nut"));
      line.Add(line.Root(), pump);
      plant.Add(plant.Root(), line);
      // "Line.1/Pump.2" is changed from the plant, so the change is kept above the document that
      // is externalized; the other two are changed within the line itself.
      change(std::string_view(changed).starts_with("Line") ? plant.Find(changed)
                                                           : line.Find(changed));
      const std::string before = plant.Dump();

      KIVIProduct_var root;
      // Asks through the plant, though the reference lives in the line, and Undo and Redo below
      // are called on the line.
      const KIVIPrdReferenceDocStatus_var asked = plant.Find("Line.1/Pump.2");
      application.Do([&] { ASSERT_EQ(asked->Externalize(root), S_OK); });
      EXPECT_EQ(plant.Dump(), before);
      line.Undo();
      EXPECT_EQ(plant.Dump(), before);
      line.Redo();
      plant.Reopen(folder);
      EXPECT_EQ(plant.Dump(), before);
      CloseAllDocuments();
    }
  }
}

TEST(Externalize, KeepsAPositionThatIsInactiveInAFlexibleComponent) {
  const TemporaryFolder folder;
  const TestAssembly line("Line");
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump"), bolt = line.Add(pump, "Bolt");
  KIVIBlockMovable_var(pump)->MakeSoftAssembly(nullptr);
  Must(KIVIPrdGhost_var(Place(bolt, 0, 7, 0))->Deactivate());
  // Reopened before the move, so the position of the inactive bolt has to come from the file and
  // not from what is still in memory.
  line.Reopen(folder);
  KIVIProduct_var root;
  ASSERT_EQ(KIVIPrdReferenceDocStatus_var(line.Find("Pump.1"))->Externalize(root), S_OK);
  EXPECT_THAT(line.Dump(), testing::HasSubstr("Bolt.1 at 0 7 0 inactive"));
}

TEST(Externalize, KeepsHowEachInstanceIsShownAndCounted) {
  TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line("Line");
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump");
  line.Add(pump, TestPart("Bolt"));
  line.Add(line.Root(), pump);
  KIVVisPropertiesValues hidden;
  hidden.SetShowAttr(KIVHidden);
  // Hides one instance as a whole and, in the other, just the part below it, so a mix-up between
  // the two instances would show.
  for (const char* const path : {"Pump.1", "Pump.2/Bolt.1"}) {
    Must(KIVIVisProperties_var(line.Find(path))->SetPropertiesAtt(hidden, KIVVisShow, 0));
  }
  Must(KIVIPrdProperties_var(line.Find("Pump.2"))->SetActivateBOM(0));
  Must(KIVIProductInSession_var(line.Find("Pump.1/Bolt.1"))
           ->SetActiveShapeRep("", 1, 0, KIVRep3D, 1, /*persist=*/1));

  // Writes one line per path with a word for each deviation. The getters may find nothing set, so
  // their results are dropped and the start values count: visible, and counted as 1.
  const auto dump = [&] {
    std::string text;
    for (const std::string path : {"Pump.1", "Pump.1/Bolt.1", "Pump.2", "Pump.2/Bolt.1"}) {
      const KIVIProduct_var product = line.Find(path);
      KIVVisPropertiesValues look;
      (void)KIVIVisProperties_var(product)->GetPropertiesAtt(look, KIVVisShow, 0);
      unsigned char isCounted = 1;
      (void)KIVIPrdProperties_var(product)->GetActivateBOM(isCounted);
      text += path + (look.IsHidden() ? " hidden" : "") + (isCounted ? "" : " uncounted") +
              (PrdHasProperty(PrdMainBagFeatureOf(product), "InSceneActivated") ? " bare\n" : "\n");
    }
    return text;
  };
  const std::string before = dump();
  EXPECT_EQ(before, "Pump.1 hidden\nPump.1/Bolt.1 bare\nPump.2 uncounted\nPump.2/Bolt.1 hidden\n");
  KIVIProduct_var root;
  application.Do([&] { ASSERT_EQ(KIVIPrdReferenceDocStatus_var(pump)->Externalize(root), S_OK); });
  EXPECT_EQ(dump(), before);
  line.Reopen(folder);
  EXPECT_EQ(dump(), before);
}

TEST(Externalize, KeepsPropertiesPublicationsAndConstraints) {
  TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line("Line");
  const TestPart bolt("Bolt");
  const KIVISpecObject_var box = bolt.AddBox(1, 1, 1);
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump")->GetReferenceProduct();
  line.Add(pump, bolt);
  // Makes a constraint in the owner on the box, seen along the path below that owner. The same box
  // thus gets a connector in the pump's reference and another one in the line.
  const auto constrain = [&](const KIVIProduct_var& owner, const char* path) {
    const KIVIConnection_var connection =
        owner->GetDiscipline("ASMGEOMETRY", 1)->CreateConnection("Fix", nullptr, nullptr);
    connection->AddConnector(FindBelow(owner, path)->AddConnector(box, nullptr), "First");
    return connection;
  };
  constrain(pump, "Bolt.1");
  // Belongs to the line but reaches through the pump into the bolt, so it has to follow when the
  // pump moves to another document.
  const KIVIConnection_var outer = constrain(line.Root(), "Pump.1/Bolt.1");
  const KIVBaseUnknown_var other = line.Add(line.Root(), bolt)->AddConnector(box, nullptr);
  outer->AddConnector(other, "First");
  const KIVIConnector_var seat = FindBelow(pump, "Bolt.1")->AddConnector(box, nullptr);
  ASSERT_TRUE(KIVIPrdObjectPublisher_var(pump)->Publish("Seat", seat));
  const KIVIConnection_var onSeat = constrain(line.Root(), "Pump.1/Bolt.1");
  Must(KIVIPrdProperties_var(pump)->SetRevision("C"));
  Must(KIVIPrdProperties_var(line.Find("Pump.1"))->SetDescriptionInst("Feeds the boiler"));

  // Looks everything up afresh by path, so it can run before the move, after it and after a
  // reopen. One connector is expected although the pump's constraint and the publication both
  // asked for one on the same box.
  const auto expectAll = [&] {
    const KIVIPrdProperties_var properties = line.Find("Pump.1");
    KIVUnicodeString revision, description;
    (void)properties->GetRevision(revision);
    (void)properties->GetDescriptionInst(description);
    EXPECT_EQ(revision, "C");
    EXPECT_EQ(description, "Feeds the boiler");
    const KIVIPrdObjectPublisher_var publisher(properties);
    EXPECT_TRUE(KIVBaseUnknown_var::Adopt(publisher->GetPublishedObject("Seat")));
    const KIVIConnectable_var part =
        FindBelow(line.Find("Pump.1")->GetReferenceProduct(), "Bolt.1");
    const KIVListValKIVBaseUnknown_var connectors = TakeList(part->ListConnectors(nullptr));
    ASSERT_EQ(connectors.Size(), 1);
    EXPECT_EQ(TakeList(KIVIConnector_var(connectors[1])->ListConnections()).Size(), 1);
  };
  expectAll();
  KIVIProduct_var root;
  application.Do([&] { ASSERT_EQ(KIVIPrdReferenceDocStatus_var(pump)->Externalize(root), S_OK); });
  expectAll();
  // Asking again for a connector on the same box must give the one that the constraints already
  // hold, not a second one.
  const KIVBaseUnknown_var connector = line.Find("Pump.1/Bolt.1")->AddConnector(box, nullptr);
  // Compared before the reopen, as outer, other and onSeat belong to the documents now open.
  EXPECT_THAT(TakeList(outer->ListConnectors(nullptr)), ElementsAre(connector, other));
  EXPECT_THAT(TakeList(onSeat->ListConnectors(nullptr)), ElementsAre(connector));
  line.Reopen(folder);
  expectAll();
}

TEST(Externalize, KeepsAConstraintOnAPartThatIsMissing) {
  const TemporaryFolder folder;
  const TestApplication application;
  const TestAssembly line("Line");
  const TestPart bolt("Bolt");
  line.Add(line.Add(line.Root(), "Pump")->GetReferenceProduct(), bolt);
  line.Root()
      ->GetDiscipline("ASMGEOMETRY", 1)
      ->CreateConnection("Fix", nullptr, nullptr)
      ->AddConnector(line.Find("Pump.1/Bolt.1")->AddConnector(bolt.AddBox(1, 1, 1), nullptr), "");
  line.Save(folder);
  // Both paths are taken while the bolt's document is still open, since it is closed before the
  // file is renamed.
  const auto file = KIVToPath(bolt.Path()), away = folder.Path() / "away";
  CloseAllDocuments();
  // The line is opened and the pump moved while the bolt's file is away. Once the file is back,
  // the constraint must find its box again, so the link has to be carried over without being
  // resolved.
  std::filesystem::rename(file, away);
  TestAssembly::Open(line.Path());
  KIVIProduct_var root;
  EXPECT_EQ(KIVIPrdReferenceDocStatus_var(line.Find("Pump.1"))->Externalize(root), S_OK);
  std::filesystem::rename(away, file);
  line.Reopen(folder);
  const KIVIConnection_var connection = line.Container()->ListMembersHere("KIVIConnection")[1];
  const KIVListValKIVBaseUnknown_var connectors = TakeList(connection->ListConnectors(nullptr));
  ASSERT_EQ(connectors.Size(), 1);
  EXPECT_TRUE(KIVIConnector_var(connectors[1])->GiveReferenceObject());
}

TEST(Externalize, ReachesEveryLevelOnRequest) {
  TemporaryFolder folder;
  const TestAssembly line("Line");
  const KIVIProduct_var cell = line.Add(line.Root(), "Cell");
  Place(line.Add(line.Add(cell, "Pump")->GetReferenceProduct(), "Bolt"), 0, 0, 5);
  line.Add(line.Root(), cell);
  const std::string before = line.Dump();
  KIVListValKIVBaseUnknown_var roots;
  EXPECT_EQ(KIVIPrdReferenceDocStatus_var(line.Root())->ExternalizeAll(roots), S_OK);
  // Cell, Pump and Bolt: the second instance of the cell adds no root, and the line, which has a
  // document already, is not counted.
  EXPECT_EQ(roots.Size(), 3);
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), before);
  EXPECT_EQ(StatusOf(line.Find("Cell.2/Pump.1/Bolt.1")), 1);
}

TEST(Externalize, MakesADocumentThatCanBeSavedWhateverItsNumberIs) {
  const TemporaryFolder folder;
  const TestAssembly line("Line");
  // Gives the line a place on disk, so the new documents are saved beside it.
  line.Save(folder);
  // Neither "/" nor "*" can stand in a file name, and the file expected below has "_" instead. The
  // two numbers differ in just that character, so the second round must cope with the name being
  // in use.
  for (const char* const number : {"M8/16", "M8*16"}) {
    KIVIProduct_var root;
    Must(KIVIPrdReferenceDocStatus_var(line.Add(line.Root(), number))->Externalize(root));
    EXPECT_EQ(KIVDocumentServices::Save(PrdDocumentOf(root)), S_OK);
    KIVIAProduct_var added;
    Must(KIVIAProducts_var(line.Root())
             ->AddNewComponent("Part", KIVUnicodeString("New ") + number, added.Out()));
    EXPECT_EQ(
        KIVDocumentServices::Save(PrdDocumentOf(KIVIProduct_var(added)->GetReferenceProduct())),
        S_OK);
  }
  EXPECT_TRUE(folder.Has("M8_16.KIVProduct") && folder.Has("New M8_16.KIVPart"));
}

// An environment that knows a name and one fixed location and fails at the rest. It lets a test
// see when a document changes from this environment to files.
class Vault : public KIVIDocEnvironment {
 public:
  KIVUnicodeString GetName() const override { return "Vault"; }
  HRESULT GetDocId(const KIVUnicodeString&, const char*, KIVIDocId_var&) override { return E_FAIL; }
  HRESULT GetLocation(KIVIDocId*, KIVUnicodeString& text) override {
    text = "Stored.KIVProduct";
    return S_OK;
  }
  HRESULT GetRecord(KIVIDocId*, KIVTime&) override { return E_FAIL; }
  HRESULT GetDescriptor(KIVIDocId*, KIVIDocDescriptor_var&) override { return E_FAIL; }
};

TEST(Externalize, TellsWhichComponentStays) {
  const TestAssembly line("Line");
  const KIVIProduct_var cell = line.Add(line.Root(), "Cell");
  line.Add(line.Root(), cell);
  // The startup has to exist before the next statement, which asks for it by name and catalog. The
  // extension then marks the cell as one that may not move.
  Must(KIVDefineCatalog("Managed.feat", "startup QVEDataObject"));
  Must(KIVIExtendable_var(cell)->ActivateExtension("QVEDataObject@Managed.feat", "PDMData",
                                                   /*create=*/1));
  KIVIProduct_var root;
  EXPECT_EQ(ErrorKeyOf(KIVIPrdReferenceDocStatus_var(cell)->Externalize(root)), "ProductERR_888");
}

TEST(Externalize, WaitsUntilASharedReferenceHasMoved) {
  const TestAssembly line("Line");
  line.Document()->SetDocEnvironment(KIVNew<Vault>());
  const KIVIProduct_var pump = line.Add(line.Root(), "Pump");
  // The bolt is used inside the pump and directly below the line, so its reference is shared by
  // both.
  line.Add(line.Root(), line.Add(pump, "Bolt"));
  const std::string before = line.Dump();
  KIVIProduct_var root;
  // S_FALSE means that nothing moved: the pump cannot take along a bolt that the line uses too.
  // The environment is therefore left as it was.
  EXPECT_EQ(KIVIPrdReferenceDocStatus_var(pump)->Externalize(root), S_FALSE);
  EXPECT_EQ(line.Document()->GetDocEnvironment()->GetName(), "Vault");

  KIVListValKIVBaseUnknown_var roots;
  // Starting from the root, the bolt gets a document of its own as well, so the pump can follow.
  // The line then belongs to files, under the location that Vault gave.
  EXPECT_EQ(KIVIPrdReferenceDocStatus_var(line.Root())->ExternalizeAll(roots), S_OK);
  EXPECT_EQ(roots.Size(), 2);
  EXPECT_EQ(line.Document()->GetDocEnvironment()->GetName(), "File");
  EXPECT_EQ(line.Path(), "Stored.KIVProduct");
  EXPECT_EQ(line.Dump(), before);
  EXPECT_EQ(StatusOf(line.Find("Pump.1")), 1);
  EXPECT_EQ(line.Find("Pump.1/Bolt.1")->GetReferenceProduct(),
            line.Find("Bolt.1")->GetReferenceProduct());
}

TEST(Externalize, TakesNumbersOfTheBillAndFormulasAlong) {
  TestApplication application;
  const TestAssembly line("Line");
  const KIVIProduct_var frame = line.Add(line.Root(), "Frame")->GetReferenceProduct();
  for (const KIVIProduct_var& father : {line.Root(), frame}) {
    const double size[] = {1, 1, 1};
    KIVISpecObject_var box;
    Must(KIVShapeServices::MakeBox(line.Container(), "Box", size, box));
    // The foot goes into the frame and the cover into the line, so the numbering covers both a
    // nested part and a direct one.
    line.Add(father, father == frame ? "Foot" : "Cover")
        ->GetReferenceProduct()
        ->AddShapeRepresentation(KIVILinkableObject_var(box), "Default");
  }
  const KIVICkeParmFactory_var factory = line.Container();
  const KIVICkeParm_var length = factory->CreateInteger("L", 10);
  // The frame publishes the parameter while the relation is made in the line, so moving the frame
  // leaves the formula with an operand in another document.
  KIVIParmPublisher_var(frame)->Append(length);
  const KIVISpecAttrAccess_var sum = factory->CreateRelation("Sum", {length});
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(/*integerMode=*/1, 0));
  // Puts both numbers and the first operand of the formula into one text. A value that got lost
  // reads "nothing", so comparing two texts checks all three at once.
  const auto said = [&] {
    KIVICkeParm_var ofFoot, ofCover;
    (void)KIVIAccessNumbering_var(line.Find("Frame.1/Foot.1"))->GetNumber(ofFoot);
    (void)KIVIAccessNumbering_var(line.Find("Cover.1"))->GetNumber(ofCover);
    std::string text;
    for (const KIVICkeParm_var& each :
         {ofFoot, ofCover, KIVICkeParm_var(sum->GetSpecObject(sum->GetAttrKey("Operands"), 1))}) {
      text += each ? each->AsString().ConvertToChar() : "nothing";
      text += " ";
    }
    return text;
  };
  const std::string before = said();
  EXPECT_THAT(before, testing::Not(testing::HasSubstr("nothing")));
  // The frame is moved before the foot inside it, so the last step starts from a reference that
  // already lives in another document.
  for (const char* const path : {"Cover.1", "Frame.1", "Frame.1/Foot.1"}) {
    KIVIProduct_var root;
    application.Do(
        [&] { Must(KIVIPrdReferenceDocStatus_var(line.Find(path))->Externalize(root)); });
    EXPECT_EQ(said(), before) << path;
  }
  // One Undo for each of the three commands above.
  for (int i = 0; i < 3; ++i) line.Undo();
  EXPECT_EQ(said(), before);
}

TEST(Externalize, NamesEachPartThatHasTheNumberOfAnother) {
  const TestAssembly line("Line"), pump("Pump"), motor("Motor");
  // Both assemblies get a nut, used twice, and a seal under the same part numbers. The frames are
  // named after their assembly, so they do not conflict.
  for (const TestAssembly& assembly : {pump, motor}) {
    const std::string frame = NameOf(assembly.Root()) + " frame";
    const KIVIProduct_var nut =
        assembly.Add(assembly.Add(assembly.Root(), frame.c_str())->GetReferenceProduct(), "Nut");
    assembly.Add(assembly.Root(), nut);
    assembly.Add(assembly.Root(), "Seal");
    line.Add(line.Root(), assembly);
  }
  KIVListValKIVBaseUnknown_var roots;
  const HRESULT result = KIVIPrdReferenceDocStatus_var(line.Root())->ExternalizeAll(roots);
  // Three of the six references move; a conflict does not hold back the whole request.
  EXPECT_EQ(roots.Size(), 3);
  std::vector<std::string> names;
  // The errors form a chain, followed from the last one back. GetPreviousError hands over a
  // reference, which Adopt takes without counting it again. Each number must occur once, although
  // the nut has two instances in either assembly.
  for (KIVNameConflictError_var each = KIVError::KIVGetLastError(result); each;
       each = KIVError_var::Adopt(each->GetPreviousError())) {
    names.push_back(each->GetConflictualName().ConvertToChar());
  }
  EXPECT_THAT(names, testing::UnorderedElementsAre("Nut", "Seal"));
}

}  // namespace
