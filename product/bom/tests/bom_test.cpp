/*
 * Builds small assemblies and checks the bills, listings, exports and part numbers that come out
 * of them. Most tests share the fixture Bill, whose two pumps and single bolt add up to five bolts
 * and two seals. Columns, options and quantity formats are static settings of KIVAsmBom and have
 * to be set before ComputeBom; a conversion needs a computed bill, and PrintBom writes the form
 * converted last. DataRows reduces a bill to short strings for comparison, and CountByHand gives a
 * second, plain count to check the quantities against.
 */
#include <gmock/gmock.h>

#include <map>
#include <random>
#include <regex>

#include "platform/document/KIVDocumentServices.h"
#include "platform/document/KIVIAlias.h"
#include "platform/document/KIVIContainer.h"
#include "platform/document/KIVIExportTypeManager.h"
#include "platform/document/KIVIReporter.h"
#include "platform/document/KIVSession.h"
#include "platform/feature/KIVISpecAttrAccess.h"
#include "platform/knowledge/KIVICkeParm.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVIParmPublisher.h"
#include "platform/knowledge/KIVParmDictionary.h"
#include "platform/representation/KIVCacheSetting.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/KIVObject.h"
#include "platform/system/KIVSettingRepository.h"
#include "platform/system/KIVTime.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/testing/ExpectCase.h"
#include "platform/testing/ReadWorkbook.h"
#include "platform/testing/ScopedEnv.h"
#include "product/bom/KIVAsmBom.h"
#include "product/errors/PrdErrors.h"
#include "product/interfaces/KIVIAccessNumbering.h"
#include "product/interfaces/KIVIAsmBom.h"
#include "product/interfaces/KIVIAsmListingReport.h"
#include "product/interfaces/KIVIPrdGhost.h"
#include "product/interfaces/KIVIPrdProperties.h"
#include "product/interfaces/KIVIProductNumbering.h"
#include "product/naming/PrdNumberingLabels.h"
#include "product/testing/TestAssembly.h"

using testing::ElementsAre;

namespace {

using Counts = std::map<std::string, int>;

const std::string kCases = "product/bom/tests/cases/";

// Works on a single occurrence: the flag of "Pump.2/Bolt.2" leaves the bolts of Pump.1 alone.
void SetCounted(const KIVIPrdProperties_var& component, bool counted) {
  Must(component->SetActivateBOM(counted));
}

/// The rows of the frames and of the recapitulation, their cells joined by "|".
std::vector<std::string> DataRows(const KIVIAsmBom_var& bom) {
  // Computes anew on each call, so the rows follow the settings and flags of that moment. EXPECT
  // is used because ASSERT needs a function that returns void.
  EXPECT_EQ(bom->ComputeBom(nullptr), BomComputed);
  std::vector<std::string> rows;
  for (const KIVAsmBomLine& row : bom->GetBomLine()) {
    // Leaves out titles and headings, so that tests compare values and not the layout around them.
    if (!row.IsData()) continue;
    rows.emplace_back();
    // Elements count from 1. An empty cell still gets its bar, so a pump without a number reads
    // "2|".
    for (int i = 1; i <= row.Size(); ++i) {
      rows.back().append(i > 1 ? "|" : "").append(row.GetElement(i).ConvertToChar());
    }
  }
  return rows;
}

// Sets both lists, since setting one of them alone already ends the defaults of the other. An
// empty list here means no columns.
void ShowColumns(const KIVListValKIVUnicodeString& frames,
                 const KIVListValKIVUnicodeString& recap) {
  KIVAsmBom::SetProperties(frames);
  KIVAsmBom::SetPropertiesRecap(recap);
}

// The size is given as text with its unit, such as "12.5mm". Creating the parameter is not enough:
// it also has to be appended to the part's user properties.
void AddSize(const TestDocument& part, const char* type, const char* name, const char* size) {
  const KIVICkeParm_var parameter =
      KIVICkeParmFactory_var(part.Container())->Create(KIVParmDictionary::GetType(type), name);
  Must(parameter->Valuate(size));
  KIVIParmPublisher_var properties;
  Must(KIVIPrdProperties_var(part.Root())->GetUserProperties(properties.Out(), 1));
  properties->Append(parameter);
}

void AddLength(const TestDocument& part, const char* length) {
  AddSize(part, "Length", "Length", length);
}

/// Two pumps and a bolt; a pump has two bolts and a seal with an awkward name.
struct Bill : testing::Test {
  Bill() {
    // Runs after the member `zone` has set TZ, because members are initialized before the body of
    // the constructor. With a fixed zone and a fixed clock the generated date is the same in each
    // run, so whole files can be compared.
    tzset();
    KIVSetClock([] { return 1'000'000'000; });
    Must(KIVIPrdProperties_var(bolt.Root())->SetRevision("B"));
    // The angle brackets, the ampersand and the quotes need escaping in HTML, and the Cyrillic
    // letters take several bytes each in UTF-8.
    seal.Root()->SetPartNumber("Seal <Ø5> & \"уплотнение\" for the wet side");
    // The order matters to many tests: a pump holds Bolt.1, Seal.1 and Bolt.2, so bolts come first
    // in rows and get the first number.
    for (const TestPart* part : {&bolt, &seal, &bolt}) pump.Add(pump.Root(), *part);
    line.Add(line.Root(), pump);
    line.Add(line.Root(), bolt);
    line.Add(line.Root(), pump);
  }

  // Both parts get a box first, since a part without a shape receives no number. The bolt then
  // becomes A and the seal B.
  void NumberInLetters() const {
    bolt.AddBox(1, 1, 1);
    seal.AddBox(1, 1, 1);
    Must(KIVIProductNumbering_var(line.Root())->NumberProducts(0, 0));
  }

  /// Reopens the line with the cache on. Its parts stay closed.
  void ReopenWithCache() const {
    // The files must be written before the documents close, and the cache must be on before the
    // line is opened again. Handles from before, such as `bom`, belong to the closed document, so
    // tests call line.Root() again afterwards.
    line.Save(folder);
    CloseAllDocuments();
    KIVCacheSetting::CreateCacheSetting()->SetActivationMode(1);
    TestAssembly::Open(line.Path());
    ASSERT_EQ(bolt.Document(), nullptr);
  }

  // Members are built in this order: the time zone before any document, and `line` before `bom`,
  // which is taken from its root.
  const ScopedEnv zone{"TZ", "UTC"};
  const TemporaryFolder folder;
  const TestAssembly line{"Line"}, pump{"Pump"};
  const TestPart bolt{"Bolt"}, seal{"Seal"};
  const KIVIAsmBom_var bom = line.Root();
};

TEST_F(Bill, EachFormIsWrittenToTheCharacter) {
  // A conversion before the first computation is refused with a status of its own.
  EXPECT_EQ(bom->ConvertToTxt(), BomNotComputed);
  ASSERT_EQ(bom->ComputeBom(nullptr), BomComputed);
  ASSERT_EQ(bom->ConvertToTxt(), BomConverted);
  bom->PrintBom(folder.File("bill.txt"));
  ASSERT_EQ(bom->ConvertToHtml(), BomConverted);
  bom->PrintBom(folder.File("bill.html"));

  // Changed after both bills are printed, so those still count Bolt.1, while the listing and the
  // export are made without that setting in its usual state.
  SetCounted(line.Find("Bolt.1"), false);
  KIVAsmBom::SetPropertiesReport({"Type", "Instance name", "Revision"});
  const KIVIAsmListingReport_var report(bom);
  ASSERT_EQ(report->ComputeListingReport(/*listAll=*/0, nullptr), 0);
  Must(report->PrintListingReport(folder.File("listing.txt")));
  Must(KIVDocumentServices::SaveAs(line.Document(), folder.File("export.txt"), "txt"));

  for (const char* name : {"bill.txt", "bill.html", "listing.txt", "export.txt"}) {
    ExpectCase(folder.Read(name), kCases + name);
  }
}

TEST_F(Bill, ASheetHasTheUnitsOfEachRowAndChangesNothingButTheContentOfItsFile) {
  namespace fs = std::filesystem;
  AddLength(bolt, "12.5mm");  // the last row, the seal's, has no length
  line.Save(folder);
  // The sheet is printed through a symbolic link to a file that just its owner may read and write.
  // Reading the target afterwards shows that the link was followed, and the permissions show that
  // the file was filled and not replaced by a new one.
  const fs::path file = KIVToPath(folder.Write("private.xlsx", "earlier"));
  const fs::perms ownerOnly = fs::perms::owner_read | fs::perms::owner_write;
  fs::permissions(file, ownerOnly);
  fs::create_symlink(file, folder.Path() / "bill.xlsx");

  ShowColumns({"Quantity", "Part Number"}, {"Part Number", "Length"});
  ASSERT_EQ(bom->ComputeBom(nullptr), BomComputed);
  ASSERT_EQ(bom->ConvertToXls(), BomConverted);
  bom->PrintBom(folder.File("bill.xlsx"));
  ExpectCase(ReadWorkbook(KIVFromPath(file)), kCases + "bill.xlsx.txt");
  EXPECT_EQ(fs::status(file).permissions(), ownerOnly);
  // Saving has cleared the dirty flags, so a flag that is set here would come from computing,
  // converting or printing.
  EXPECT_FALSE(line.Document()->GetDirty() || seal.Document()->GetDirty());
}

// One column holds a length and an angle. The heading names mm, so the bolt's cell is the number
// 12.5, while the seal's "30deg" stays text with its unit. The nomenclature "12.5mm" is plain text
// and keeps all its letters.
TEST_F(Bill, OnlyTheColumnOfAUnitLosesItInASheet) {
  AddSize(bolt, "Length", "Size", "12.5mm");
  AddSize(seal, "Angle", "Size", "30deg");
  Must(KIVIPrdProperties_var(bolt.Root())->SetNomenclature("12.5mm"));
  ShowColumns({"Quantity"}, {"Size", "Nomenclature"});
  ASSERT_EQ(bom->ComputeBom(nullptr), BomComputed);
  ASSERT_EQ(bom->ConvertToXls(), BomConverted);
  bom->PrintBom(folder.File("bill.xlsx"));
  EXPECT_THAT(ReadWorkbook(folder.File("bill.xlsx")),
              testing::HasSubstr("s Size (mm)\nB17 s Nomenclature\n"
                                 "A18 n 12.5\nB18 s 12.5mm\nA19 s 30deg\n"));
}

/// A spreadsheet program writes numbers in the language of its user, and long ones as 3.00012E+11.
TEST_F(Bill, ASheetComputesWithQuantitiesAndSizesAndKeepsWhatTheUserTyped) {
  // Part numbers and a revision that look like numbers must stay text, marked "s" in the cells.
  // Quantity, mass and the integer are numbers, marked "n"; the standard 933 is a string parameter
  // and therefore text.
  bolt.Root()->SetPartNumber("4711.25");
  seal.Root()->SetPartNumber("300012345678");
  Must(KIVIPrdProperties_var(bolt.Root())->SetRevision("1.2"));
  AddSize(bolt, "Mass", "Mass", "0.000002");
  AddSize(bolt, "Integer", "Teeth", "12");
  AddSize(bolt, "String", "Standard", "933");
  NumberInLetters();
  // Replaces the letters by integers, so the bolt's number is the numeric cell 1.
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(/*integerMode=*/1, 0));
  ShowColumns({"Quantity", "Part Number", "Revision"},
              {"Number", "Quantity", "Part Number", "Revision", "Mass", "Teeth", "Standard"});
  ASSERT_EQ(bom->ComputeBom(nullptr), BomComputed);
  ASSERT_EQ(bom->ConvertToXls(), BomConverted);
  bom->PrintBom(folder.File("bill.xlsx"));
  const std::string cells = ReadWorkbook(folder.File("bill.xlsx"));
  EXPECT_THAT(cells, testing::HasSubstr("A18 n 1\nB18 n 5\nC18 s 4711.25\nD18 s 1.2\nE18 n 2e-06\n"
                                        "F18 n 12\nG18 s 933\n"));
  EXPECT_THAT(cells, testing::HasSubstr("C19 s 300012345678\n"));
  // The recapitulation has other columns, so the names of the frames' columns must not repeat on
  // each page.
  EXPECT_THAT(cells, testing::Not(testing::HasSubstr("each page repeats")));

  ReopenWithCache();
  const KIVIAsmBom_var ofShown = line.Root();
  ASSERT_EQ(ofShown->ComputeBom(nullptr), BomComputed);
  ASSERT_EQ(ofShown->ConvertToXls(), BomConverted);
  ofShown->PrintBom(folder.File("bill.xlsx"));
  // Compares the sheets from cell A3 on; what stands above it is left out of the comparison.
  const auto below = [](const std::string& sheet) { return sheet.substr(sheet.find("A3 ")); };
  EXPECT_EQ(below(ReadWorkbook(folder.File("bill.xlsx"))), below(cells));
}

// The ampersand in "/R&D" shows the difference between the forms: text and listing keep it, while
// HTML writes &amp; both in the link and in the text that is shown.
TEST_F(Bill, NamesTheSearchOrderOnRequest) {
  const KIVUnicodeString folders[] = {"/parts", "/R&D"};
  KIVSettingRepository::GetRepository("DocumentSearchOrder")
      ->StoreSetting("Directories", folders, 2);
  KIVAsmBom::SetBomOption(1);
  KIVAsmBom::SetReportOption(1);
  using testing::Contains;
  ASSERT_EQ(bom->ComputeBom(nullptr), BomComputed);
  bom->ConvertToTxt();
  EXPECT_THAT(bom->GetBom(), Contains("2 : /R&D"));
  bom->ConvertToHtml();
  EXPECT_THAT(bom->GetBom(), Contains("2 : <A HREF=\"file:///R&amp;D\">/R&amp;D</A><br>"));
  const KIVIAsmListingReport_var report(bom);
  report->ComputeListingReport(1, nullptr);
  EXPECT_THAT(report->GetListingReport(), Contains("2 /R&D"));
}

TEST_F(Bill, LoadsThePartsThatAreOnlyDrawnFromTheCache) {
  NumberInLetters();
  // Taken while all parts are loaded, as the measure for the bill that is computed with the cache
  // on.
  const std::vector<std::string> whole = DataRows(bom);
  ReopenWithCache();
  EXPECT_EQ(DataRows(line.Root()), whole);

  // Reopens before each kind of output, since the one before may have loaded the parts and would
  // hide a failure of the next.
  ReopenWithCache();
  const KIVIAsmListingReport_var report = line.Root();
  report->ComputeListingReport(0, nullptr);
  // Four lines at this depth: two bolts in each of the two pumps. The bolt directly in the line
  // stands at another depth.
  EXPECT_THAT(report->GetListingReport(), testing::Contains("        2 Bolt  ").Times(4));

  ReopenWithCache();
  Must(KIVDocumentServices::SaveAs(line.Document(), folder.File("export.txt"), "txt"));
  EXPECT_THAT(folder.Read("export.txt"), testing::HasSubstr("- Product : Bolt ("));
}

TEST_F(Bill, APrintThatCannotBeMadeSaysWhyAndLeavesTheEarlierFile) {
  const KIVUnicodeString earlier = folder.Write("bill.txt", "earlier");
  // A path below an ordinary file, so it cannot be created whatever rights the user has.
  const KIVUnicodeString nowhere = earlier + "/bill";
  // Checks the reason, then takes the status and sets it back to BomOk. Without the reset a later
  // check could read the status of an earlier print.
  const auto statusOf = [](HRESULT result, const char* reason = "no error") {
    EXPECT_EQ(ErrorKeyOf(result), reason);
    const KIVBomError status = KIVAsmBom::GetBomError();
    KIVAsmBom::SetBomError(BomOk);
    return status;
  };
  KIVAsmBom bill("Line");
  (void)PrdRefuse("ProductERR_823");  // an older error, not the reason below
  EXPECT_EQ(statusOf(bill.PrintBom("", bom)), BomNoPath);
  // Nothing has been started yet, so there are no lines; InitTxt and InitXls below supply them.
  // The same failure then gives BomNotWritten for text and BomSheetRefused for a sheet.
  EXPECT_EQ(statusOf(bill.PrintBom(earlier, bom)), BomNoLines);
  bill.InitTxt();
  EXPECT_EQ(statusOf(bill.PrintBom(nowhere, bom), "ERR_2014"), BomNotWritten);
  bill.InitXls();
  EXPECT_EQ(statusOf(bill.PrintBom(nowhere, bom), "ERR_2014"), BomSheetRefused);
  bill.InitXls();
  EXPECT_EQ(statusOf(bill.PrintBom(earlier, nullptr)), BomNoFeature);
  line.Save(folder);
  const std::string document = folder.Read("Line.KIVProduct");
  bill.InitTxt();
  // The target is the open document itself. Both forms are refused with another reason than an
  // unreachable path, and the bytes read before must still be there.
  EXPECT_EQ(statusOf(bill.PrintBom(line.Path(), bom), "ERR_2006"), BomNotWritten);
  bill.InitXls();
  EXPECT_EQ(statusOf(bill.PrintBom(line.Path(), bom), "ERR_2006"), BomSheetRefused);
  EXPECT_EQ(folder.Read("Line.KIVProduct"), document);

  const KIVIAsmListingReport_var report(bom);
  EXPECT_EQ(statusOf(report->PrintListingReport(earlier)), BomReportNoLines);
  report->ComputeListingReport(1, nullptr);
  // A listing that cannot be written reports this through its result alone; the status of the bill
  // stays BomOk.
  EXPECT_EQ(statusOf(report->PrintListingReport(nowhere), "ERR_2014"), BomOk);
  EXPECT_EQ(ErrorKeyOf(KIVDocumentServices::SaveAs(line.Document(), nowhere, "txt")), "ERR_2014");
  const auto exporter = KIVInstantiate<KIVIExportTypeManager>("KIVProduct_txt");
  // A shape document has no product at its root, so the exporter has nothing to write and fails.
  KIVDocument* withoutRoot = nullptr;
  Must(KIVDocumentServices::New("KIVShape", withoutRoot, "Box.KIVShape"));
  EXPECT_EQ(exporter->ExportData(withoutRoot, earlier), E_FAIL);
  EXPECT_EQ(folder.Read("bill.txt"), "earlier");
}

// The sheet is converted first and must leave no trace: the text file has to match the stored case
// to the letter.
TEST_F(Bill, APrintHasTheFormThatWasChosenLast) {
  ASSERT_EQ(bom->ComputeBom(nullptr), BomComputed);
  ASSERT_EQ(bom->ConvertToXls(), BomConverted);
  ASSERT_EQ(bom->ConvertToTxt(), BomConverted);
  bom->PrintBom(folder.File("bill.txt"));
  ExpectCase(folder.Read("bill.txt"), kCases + "bill.txt");
}

// The line break of two characters and the tab each become one blank, so "C\r\nfor\ttest" reads "C
// for test" in the raw bill, the text frame and the listing.
TEST_F(Bill, APropertyOfSeveralLinesKeepsToItsRow) {
  Must(KIVIPrdProperties_var(seal.Root())->SetRevision("C\r\nfor\ttest"));
  ShowColumns({"Quantity", "Revision"}, {"Revision"});
  ASSERT_EQ(bom->ComputeBom(nullptr), BomComputed);
  EXPECT_THAT(bom->GetBom(), testing::Contains("1 ! C for test"));
  ASSERT_EQ(bom->ConvertToTxt(), BomConverted);
  EXPECT_THAT(bom->GetBom(), testing::Contains("! 1        ! C for test !"));

  KIVAsmBom::SetPropertiesReport({"Revision"});
  const KIVIAsmListingReport_var report(seal.Root());
  report->ComputeListingReport(0, nullptr);
  EXPECT_THAT(report->GetListingReport(), testing::Contains("    Revision: C for test"));
}

// Saving first gives the bolt a file, whose path the listing can name once the document is
// unloaded.
TEST_F(Bill, AListingNamesTheFileOfAComponentThatIsUnloaded) {
  line.Save(folder);
  Must(KIVDocumentServices::Unload({bolt.Document()}));
  const KIVIAsmListingReport_var report(line.Root());
  report->ComputeListingReport(0, nullptr);
  EXPECT_THAT(report->GetListingReport(), testing::Contains("    1 Not found: " + bolt.Path()));
}

// Only the line is copied, and the bolt is deleted from the old folder. The message must name the
// bolt in the new folder, beside the copied line, and not at the place where it used to be.
TEST_F(Bill, NamesAMissingFileByItsPlaceInACopiedProject) {
  line.Save(folder);
  CloseAllDocuments();
  const TemporaryFolder copy;
  std::filesystem::copy_file(folder.Path() / "Line.KIVProduct", copy.Path() / "Line.KIVProduct");
  std::filesystem::remove(folder.Path() / "Bolt.KIVPart");
  const KIVIAsmBom_var bill(TestAssembly::Open(copy.File("Line.KIVProduct")).Root());
  ASSERT_EQ(bill->ComputeBom(nullptr), BomComputed);
  EXPECT_THAT(bill->GetBom(),
              testing::Contains(testing::ResultOf(
                  [](const KIVUnicodeString& row) { return std::string(row.ToUtf8()); },
                  testing::HasSubstr(copy.File("Bolt.KIVPart").ConvertToChar()))));
}

// The title has 18 letters and the frame has room for 17, so the R goes to a second line that is
// padded to the same width. The frame is started by hand, without a computed bill.
TEST_F(Bill, ATitleIsCutIntoLinesAlsoWithoutColumns) {
  KIVAsmBom bill("");
  bill.InitTxt();
  bill.GenerateFrameHeaderTxt("abcdefghijklmnopqR");
  EXPECT_THAT(bill.GetBom(), testing::IsSupersetOf<KIVUnicodeString>(
                                 {"= abcdefghijklmnopq =", "= R                 ="}));
}

// Both pumps share one reference and get one frame, but both count: 2*2+1 = 5 bolts and 2 seals
// make the total of 7, in 2 different parts.
TEST_F(Bill, ASelectionFramesEachReferenceOnceAndCountsAll) {
  ShowColumns({"Quantity"}, {"Quantity"});
  KIVListValKIVBaseUnknown_var selection{line.Find("Pump.1"), line.Find("Pump.2"),
                                         line.Find("Bolt.1")};
  ASSERT_EQ(bom->ComputeBom(&selection), BomComputed);
  EXPECT_THAT(bom->GetBom(),
              ElementsAre("Selection", "Quantity", "Quantity", "Bill Of Material: Pump", "2", "1",
                          "Bill Of Material: Bolt",
                          "Recapitulation of: Selection ! Different Parts: 2 ! Total Parts: 7", "5",
                          "2", "3"));
  // A container is no product, and one such entry is enough to refuse the whole selection.
  selection.Append(line.Container());
  EXPECT_EQ(bom->ComputeBom(&selection), BomNotAProduct);
}

TEST_F(Bill, MaterialByTheMetreIsMultiplied) {
  const ScopedEnv asLength("SetQuantityToLength", "");
  AddLength(bolt, "12.5mm");
  ShowColumns({}, {"Quantity", "Length"});
  // The formats are tried in turn: no property is called "Unknown", so Length is used. Five bolts
  // of 12.5mm give 62.5mm, while the seals have no length and keep their plain count of 2.
  KIVAsmBom::SetQuantityFormat({"Unknown", "Length"});
  EXPECT_THAT(DataRows(bom), testing::IsSupersetOf({"62.5mm|12.5mm", "2| "}));

  KIVAsmBom::SetQuantityFormat({"Revision"});
  // A value is multiplied when it is a number, alone or followed by a unit: 5 times "0.5 m2" is
  // "2.5 m2". A decimal comma, a size such as "8x40mm" or a gap inside the number cannot be read
  // that way, and the plain count 5 is shown.
  const std::pair<const char*, const char*> cases[] = {
      {"0.5 m2", "2.5 m2"}, {"2 pieces", "10 pieces"}, {"3", "15"},
      {"12,5mm", "5"},      {"8x40mm", "5"},           {"1 000 mm", "5"}};
  for (const auto& [each, all] : cases) {
    Must(KIVIPrdProperties_var(bolt.Root())->SetRevision(each));
    EXPECT_THAT(DataRows(bom), testing::Contains(all + std::string("|12.5mm"))) << each;
  }
}

// Five times 2250.5mm is 11252.5mm, nine characters and one more than the heading "Quantity". The
// column has to grow, because a cut unit would leave a wrong amount.
TEST_F(Bill, ItsTextCutsNoUnitOffALength) {
  const ScopedEnv asLength("SetQuantityToLength", "1");
  AddLength(bolt, "2250.5mm");
  ShowColumns({"Quantity", "Part Number"}, {"Quantity", "Part Number"});
  KIVAsmBom::SetQuantityFormat({"Length"});
  ASSERT_EQ(bom->ComputeBom(nullptr), BomComputed);
  ASSERT_EQ(bom->ConvertToTxt(), BomConverted);
  bom->PrintBom(folder.File("bill.txt"));
  EXPECT_THAT(folder.Read("bill.txt"), testing::HasSubstr("! 11252.5mm ! Bolt "));
}

TEST_F(Bill, AComponentWhoseFileIsMissingIsCountedAndMarked) {
  line.Save(folder);
  CloseAllDocuments();
  std::filesystem::remove(KIVToPath(bolt.Path()));
  const KIVIProduct_var again = TestAssembly::Open(line.Path()).Root();
  ShowColumns({"Quantity", "Part Number"}, {"Quantity", "Part Number"});
  // The missing bolts are counted as before, 1 in the line and 2 in a pump, 5 in all; their path
  // replaces the part number.
  const std::string bolts = "|Not found: " + std::string(bolt.Path().ConvertToChar());
  const std::string seals = std::string("|") + seal.Root()->GetPartNumber().ConvertToChar();
  EXPECT_THAT(DataRows(again), ElementsAre("2|Pump", "1" + bolts, "2" + bolts, "1" + seals,
                                           "5" + bolts, "2" + seals));

  CloseAllDocuments();
  std::filesystem::remove(KIVToPath(pump.Path()));
  // Without the file of the pump its content is unknown, so the recapitulation counts the two
  // pumps themselves and the single bolt. Their type is still shown as Assembly.
  ShowColumns({"Quantity", "Type"}, {"Quantity"});
  EXPECT_THAT(DataRows(TestAssembly::Open(line.Path()).Root()),
              ElementsAre("2|Assembly", "1|Part", "2", "1"));
  const KIVIReporter_var told(KIVSession::GetPtrSession());
  EXPECT_EQ(told->GetError(told->GetCount())->GetMsgId(), "ProductERR_933");
}

// Three local references are all called Nut. Frame titles may need a place in brackets to differ,
// but the recapitulation shows the bare part number.
TEST_F(Bill, TheRecapitulationNamesEachPartByItsNumberAndLeadsToNoMissingFrame) {
  const TestAssembly motor("Motor"), gear("Gear");
  for (const TestAssembly* const assembly : {&motor, &gear}) {
    assembly->Add(assembly->Root(), "Nut");  // a local reference in each assembly
    line.Add(line.Root(), *assembly);
  }
  // Nothing in Gear counts any more, so Gear itself becomes a part of the recapitulation. It has
  // no frame, and the page must not link to one.
  SetCounted(line.Find("Gear.1/Nut.1"), false);
  line.Add(line.Root(), "Nut");
  ShowColumns({"Part Number"}, {"Part Number"});
  const std::vector<std::string> rows = DataRows(bom);
  EXPECT_THAT(rows, testing::IsSupersetOf({"Nut", "Gear"}));
  EXPECT_THAT(rows, testing::Not(testing::Contains("Nut (Nut.1)")));
  bom->ConvertToHtml();
  EXPECT_THAT(testing::PrintToString(bom->GetBom()),
              testing::Not(testing::HasSubstr("#Bill Of Material: Gear")));
}

// What makes a product an assembly is having components, even when all of them are switched off;
// the listing must not call it a part.
TEST_F(Bill, AnAssemblyStaysOneWithoutItsInactiveComponents) {
  for (const KIVIPrdGhost_var component : ChildrenOf(pump.Root())) Must(component->Deactivate());
  KIVAsmBom::SetPropertiesReport({"Type"});
  const KIVIAsmListingReport_var report(pump.Root());
  report->ComputeListingReport(/*listAll=*/0, nullptr);
  EXPECT_THAT(report->GetListingReport(), testing::Contains("    Type: Assembly"));
}

/// The result is the same, whichever of two equal assemblies comes first.
TEST_F(Bill, APartThatIsLeftOutInOnePlaceIsMissingInThatFrameAlone) {
  ShowColumns({"Quantity", "Part Number"}, {"Part Number", "Quantity"});
  const std::string seals = std::string("|") + seal.Root()->GetPartNumber().ConvertToChar();
  // The pumps now differ, so each has a frame and a row of its own. The bolts are 1 in the line, 2
  // in Pump.1 and 1 in Pump.2, which makes 4.
  SetCounted(line.Find("Pump.2/Bolt.2"), false);
  EXPECT_THAT(DataRows(bom), ElementsAre("1|Pump", "1|Bolt", "1|Pump", "2|Bolt", "1" + seals,
                                         "1|Bolt", "1" + seals, "Bolt|4", seals.substr(1) + "|2"));
  bom->ConvertToHtml();
  const std::string page = testing::PrintToString(bom->GetBom());
  // Both links show the text "Pump" but lead to different anchors; the second pump adds its place
  // to the title.
  for (const char* const frame : {"Pump", "Pump (Pump.2)"}) {
    EXPECT_THAT(page, testing::HasSubstr(std::string("#Bill Of Material: ") + frame + "\">Pump<"));
  }
  // Each pump now lacks one bolt, though not the same one, and their content is equal again: one
  // frame and a quantity of 2. The seal leads the recapitulation, being the first part that counts
  // in Pump.1, and the bolts are 1+1+1 = 3.
  SetCounted(line.Find("Pump.1/Bolt.1"), false);  // another bolt than in Pump.2, same bill
  EXPECT_THAT(DataRows(bom), ElementsAre("2|Pump", "1|Bolt", "1" + seals, "1|Bolt",
                                         seals.substr(1) + "|2", "Bolt|3"));
}

TEST_F(Bill, EachRowLeadsToTheFrameOfItsAssembly) {
  line.Add(line.Add(line.Root(), "Frame"), bolt);
  const TestAssembly plant("Plant");
  // The first line stays as it is, the second loses one bolt in its first pump and the third loses
  // two. This makes three different lines and three different pumps.
  for (int count = 0; count < 3; ++count) plant.Add(plant.Root(), line);
  for (const char* const part :
       {"Line.2/Pump.1/Bolt.1", "Line.3/Pump.1/Bolt.1", "Line.3/Pump.1/Bolt.2"}) {
    SetCounted(plant.Find(part), false);
  }
  plant.Add(plant.Add(plant.Root(), "Frame"), seal);  // another "Frame" than the line's

  ShowColumns({"Part Number"}, {});
  const KIVIAsmBom_var bill = plant.Root();
  ASSERT_EQ(bill->ComputeBom(nullptr), BomComputed);
  ASSERT_EQ(bill->ConvertToHtml(), BomConverted);
  std::string page;
  for (const KIVUnicodeString& row : bill->GetBom()) page += row.ConvertToChar();
  // Matches the anchors of frames and the links to them alike. The loop starts a new text line at
  // each anchor and appends each link to it, so the result shows which frames a frame leads to.
  const std::regex link("(name=\"|HREF=\"#)Bill Of Material: ([^\"]*)");
  std::string frames;  // each with where its rows lead
  for (std::sregex_iterator found(page.begin(), page.end(), link), end; found != end; ++found) {
    frames += ((*found)[1] == "name=\"" ? "\n" : " > ") + (*found)[2].str();
  }
  // Titles grow just as far as needed. "Pump (Pump.1)" is taken by the second line, so the pump of
  // the third line adds its father: "Pump (Line.3/Pump.1)". The plant's own Frame has the shortest
  // title, although its frame comes last.
  EXPECT_EQ(frames,
            "\nPlant > Line > Line (Line.2) > Line (Line.3) > Frame"
            "\nLine > Pump > Frame (Frame.1)"
            "\nPump"
            "\nFrame (Frame.1)"
            "\nLine (Line.2) > Pump (Pump.1) > Pump > Frame (Frame.1)"
            "\nPump (Pump.1)"
            "\nLine (Line.3) > Pump (Line.3/Pump.1) > Pump > Frame (Frame.1)"
            "\nPump (Line.3/Pump.1)"
            "\nFrame");

  // A frame that is written by hand gets its anchor too, named by the title exactly as it was
  // passed.
  KIVAsmBom own("");
  own.InitHtml();
  own.GenerateFrameHeaderHtml("Spares");
  const KIVListValKIVUnicodeString rows = own.GetBom();
  EXPECT_THAT(rows[rows.Size() - 2].ConvertToChar(), testing::HasSubstr("name=\"Spares\""));
}

// East Asian letters take two cells on screen and a combining accent takes none. The padding must
// go by cells: five wide letters fill the ten cells of the revision column, where a count of
// letters would add five blanks.
TEST_F(Bill, TheFrameStaysStraightAroundWideLettersAndAccents) {
  seal.Root()->SetPartNumber("水用シール é");
  Must(KIVIPrdProperties_var(bolt.Root())->SetRevision("第一版第一"));
  ASSERT_EQ(bom->ComputeBom(nullptr), BomComputed);
  ASSERT_EQ(bom->ConvertToTxt(), BomConverted);
  EXPECT_THAT(
      bom->GetBom(),
      testing::IsSupersetOf<KIVUnicodeString>(
          {"! 1        ! \u6c34\u7528\u30b7\u30fc\u30eb e\u0301                   ! Part     "
           "!                          !            !",
           "! 2        ! Bolt                           ! Part     !                          "
           "! \u7b2c\u4e00\u7248\u7b2c\u4e00 !"}));
}

TEST_F(Bill, ShowsTheNumbersOfTheAssemblyInEveryFrameWhateverCameBefore) {
  NumberInLetters();
  ShowColumns({"Quantity", "Number"}, {"Number"});
  // The second round shows that a bill of Pump.2 changes nothing in the bill of the line, nor the
  // other way round. The numbers come from the line even when the bill starts at the pump, which
  // has none itself.
  for (int round = 0; round < 2; ++round) {
    EXPECT_THAT(DataRows(bom), ElementsAre("2|", "1|A", "2|A", "1|B", "A", "B"));
    EXPECT_THAT(DataRows(line.Find("Pump.2")), ElementsAre("2|A", "1|B", "A", "B"));
  }
}

// The bracket has a number in Cell, but its place in the line was not numbered, so the cell shows
// a blank. The loop repeats this with and without the number column in the frames, as the
// recapitulation must not depend on them.
TEST_F(Bill, ShowsNoNumberThatAPartHasInAnotherAssemblyOnly) {
  NumberInLetters();
  const TestAssembly cell("Cell");
  const TestPart bracket("Bracket");
  bracket.AddBox(1, 1, 1);
  cell.Add(cell.Root(), bracket);
  Must(KIVIProductNumbering_var(cell.Root())->NumberProducts(0, 0));
  line.Add(line.Root(), bracket);
  for (const char* const column : {"Number", "Quantity"}) {
    ShowColumns({column}, {"Number", "Part Number"});
    EXPECT_THAT(DataRows(bom), testing::Contains(" |Bracket"));
  }
}

// The column is asked for by its translated name, "Nummer". The data folder has to be in place
// before anything reads the texts, since they are read once in a session.
TEST(BillInAnotherLanguage, LeavesThePlaceOfAMissingNumberBlank) {
  const TemporaryFolder translated;
  std::filesystem::copy(KIVGetDataFolder(), translated.Path(),
                        std::filesystem::copy_options::recursive);
  translated.Write("messages/KIVEditorProduct.txt", "KIVEditorProduct._Number = Nummer");
  const ScopedEnv data("KIVDataPath", translated.Path().c_str());
  const TestAssembly line("Line");
  line.Add(line.Root(), "Valve");
  ShowColumns({"Nummer"}, {});
  EXPECT_THAT(DataRows(line.Root()), ElementsAre(" "));
}

TEST_F(Bill, TheRecapitulationIgnoresTheNumbersThatASubAssemblyGaveItself) {
  NumberInLetters();
  // The pump gives its parts integers of its own. In the bill of the line the letters from the
  // line's numbering must still appear, in the frames and in the recapitulation.
  Must(KIVIProductNumbering_var(pump.Root())->NumberProducts(/*integerMode=*/1, 0));
  ShowColumns({"Number"}, {"Number"});
  EXPECT_THAT(DataRows(bom), ElementsAre("", "A", "A", "B", "A", "B"));
}

TEST_F(Bill, NumbersThatAreToBeKeptSurviveWhileTheirPartsAreNotLoaded) {
  NumberInLetters();
  // With the cache on the parts are not open while the numbers are renewed, yet A and B must stay
  // with the same parts.
  ReopenWithCache();
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(0, /*keepExisting=*/1));
  ShowColumns({"Number"}, {"Number"});
  EXPECT_THAT(DataRows(line.Root()), ElementsAre("", "A", "A", "B", "A", "B"));
}

TEST_F(Bill, NumbersThatAreToBeKeptSurviveWhileTheirOptionIsSwitchedOff) {
  NumberInLetters();
  // Children count from 0 here, so this is the seal. It is inactive during the renumbering and has
  // to show B again when it returns.
  const KIVIPrdGhost_var option = ChildrenOf(pump.Root())[1];
  Must(option->Deactivate());
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(0, /*keepExisting=*/1));
  Must(option->Activate());
  ShowColumns({"Number"}, {"Number"});
  EXPECT_THAT(DataRows(bom), ElementsAre("", "A", "A", "B", "A", "B"));
}

TEST_F(Bill, ANumberThatIsToBeKeptSurvivesWhileAMissingPartIsLeftOut) {
  NumberInLetters();
  line.Save(folder);
  CloseAllDocuments();
  const std::filesystem::path file = seal.Path().ConvertToChar(), away = folder.Path() / "away";
  // Moves the file away so that the line opens without the seal, which is then removed from the
  // pump before the numbering runs. When the file is back and the seal is added again, it must
  // still have B.
  std::filesystem::rename(file, away);
  TestAssembly::Open(line.Path());
  pump.Remove(ChildrenOf(pump.Root())[1]);
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(0, /*keepExisting=*/1));
  line.Save(folder);
  CloseAllDocuments();

  std::filesystem::rename(away, file);
  TestAssembly::Open(line.Path());
  TestAssembly::Open(seal.Path());
  line.Add(line.Root(), seal);
  ShowColumns({}, {"Number"});
  EXPECT_THAT(DataRows(line.Root()), testing::IsSupersetOf({"A", "B"}));
}

// Here the file of the seal exists while the seal is no longer used, so the first renumbering
// gives up its number. Added again it becomes C: B is not handed out a second time.
TEST_F(Bill, APartThatComesBackIsNumberedAnewAlsoWithTheCacheOn) {
  NumberInLetters();
  pump.Remove(ChildrenOf(pump.Root())[1]);
  ReopenWithCache();
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(0, /*keepExisting=*/1));
  TestAssembly::Open(seal.Path());
  line.Add(line.Root(), seal);
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(0, /*keepExisting=*/1));
  ShowColumns({}, {"Number"});
  EXPECT_THAT(DataRows(line.Root()), testing::IsSupersetOf({"A", "C"}));
}

TEST_F(Bill, ANumberThatTheUserHasSetGoesToNoOtherPart) {
  NumberInLetters();
  KIVICkeParm_var ofBolt;
  Must(KIVIAccessNumbering_var(ChildrenOf(line.Find("Pump.2"))[0])->GetNumber(ofBolt));
  // Changes A to C by hand on one occurrence, which shows for the bolt in general. The nut would
  // be next with C after A and B, but C is taken, so it gets D.
  Must(ofBolt->Valuate(KIVUnicodeString("C")));
  const TestPart nut("Nut");
  nut.AddBox(1, 1, 1);
  line.Add(line.Root(), nut);
  Must(KIVIProductNumbering_var(line.Root())->NumberProducts(0, /*keepExisting=*/1));
  ShowColumns({}, {"Number"});
  EXPECT_THAT(DataRows(bom), testing::IsSupersetOf({"B", "C", "D"}));
}

// Removes the member that names no product and takes the number from the bolt. The next numbering
// must then go on from the highest number that is left: the seal keeps B and the bolt becomes C,
// although A is free.
TEST_F(Bill, ALostCounterGoesOnFromTheHighestNumberAndALostNumberIsGivenAnew) {
  NumberInLetters();
  const auto container = KIVGetApplicativeContainer(line.Document(), "KIVProdNumberingCont");
  for (const KIVISpecAttrAccess_var member : container->ListMembersHere("KIVISpecObject")) {
    KIVISpecAttrKey* const product = member->GetAttrKey("_RefProduct");
    if (product && !member->HasValue(product)) {
      LifeCycleObject_var(member)->remove(0);
    } else if (product && member->GetSpecObject(product) == bolt.Root()) {
      Must(member->Unset(member->GetAttrKey("_Number")));
    }
  }
  Must(KIVIProductNumbering_var(bom)->NumberProducts(0, /*keepExisting=*/1));
  ShowColumns({}, {"Number"});
  EXPECT_THAT(DataRows(bom), testing::IsSupersetOf({"C", "B"}));
}

TEST_F(Bill, TheSetOfUserPropertiesHoldsFreeParametersOnly) {
  AddLength(bolt, "1mm");
  KIVIParmPublisher_var set;
  Must(KIVIPrdProperties_var(bolt.Root())->GetUserProperties(set.Out(), 0));
  const auto childrenOf = [](const KIVIParmPublisher_var& publisher) {
    KIVListValKIVISpecObject_var children;
    publisher->GetDirectChildren("KIVISpecObject", children);
    return children;
  };
  const KIVICkeParmFactory_var factory(bolt.Container());
  const KIVISpecObject_var other = factory->CreateParameterSet("Sizes");
  const KIVISpecObject_var taken = factory->CreateString("Finish", "zinc");
  KIVIParmPublisher_var(other)->Append(taken);
  set->Append(other);
  // `taken` already belongs to the set "Sizes", and `other` is itself a set. Neither may enter the
  // user properties, which keep the length as their single child, and "Sizes" stays under the root
  // of the part.
  set->Append(taken);
  EXPECT_EQ(childrenOf(set).Size(), 1);
  EXPECT_THAT(childrenOf(bolt.Root()), testing::Contains(other));
  // The alias of this set is fixed: the attempt to rename it leaves "BOM Properties" in place.
  KIVIAlias_var(set)->SetAlias("Mine");
  EXPECT_EQ(KIVIAlias_var(set)->GetAlias(), "BOM Properties");
}

// Reads the numbers of the bolt and the seal below Pump.2, in this order, as one short text with
// "-" for a missing number.
TEST_F(Bill, NumbersAreKeptRenewedUndoneAndSaved) {
  const auto numbers = [&] {
    std::string text;
    for (const KIVIAccessNumbering_var part :
         {ChildrenOf(line.Find("Pump.2"))[0], ChildrenOf(line.Find("Pump.2"))[1]}) {
      KIVICkeParm_var number;
      text += SUCCEEDED(part->GetNumber(number)) ? number->AsString().ConvertToChar() : "-";
    }
    return text;
  };
  TestApplication application;
  const auto number = [&](int integers, int keep) {
    // Wraps each numbering in one application step, so that a single Undo takes all of it back.
    application.Do(
        [&] { Must(KIVIProductNumbering_var(line.Root())->NumberProducts(integers, keep)); });
    return numbers();
  };
  seal.AddBox(1, 1, 1);
  EXPECT_EQ(number(0, 1), "-A");  // the bolt has no shape yet
  bolt.AddBox(1, 1, 1);
  // Keeping leaves A with the seal, and the bolt gets the next letter. A change from letters to
  // integers cannot keep anything, so the next call gives "12"; undoing it brings "BA" back.
  EXPECT_EQ(number(0, 1), "BA");
  EXPECT_EQ(number(1, 1), "12");
  line.Undo();
  EXPECT_EQ(numbers(), "BA");
  // Without keeping, numbers are dealt out again in the order of the parts, and the bolt is A.
  EXPECT_EQ(number(0, 0), "AB");
  line.Reopen(folder);
  EXPECT_EQ(numbers(), "AB");

  const KIVIProduct_var frame = line.Add(line.Root(), "Frame");
  // Neither an instance nor the reference it is made from can be numbered here, and the refusal
  // leaves the existing numbers alone.
  for (const KIVIProductNumbering_var notRoot : {frame, frame->GetReferenceProduct()}) {
    EXPECT_EQ(notRoot->NumberProducts(0, 0), E_FAIL);
  }
  EXPECT_EQ(numbers(), "AB");
}

TEST(Labels, SkipTheLettersThatLookLikeDigits) {
  std::string all;
  KIVUnicodeString label;
  for (int i = 0; i < 24; ++i) {
    // An empty label comes before the first one, so the loop begins with A. The letters I, O, Q
    // and X are left out, which makes 22 single letters; the labels 23 and 24 are AA and BB.
    ComputeLabelFromIndex(ComputeIndexFromLabel(label) + 1, label);
    all += label.ConvertToChar();
  }
  EXPECT_EQ(all, "ABCDEFGHJKLMNPRSTUVWYZAABB");
  // After Z a letter is doubled, so "AB" is no label in this series.
  EXPECT_EQ(ComputeIndexFromLabel("AB"), -1);
}

/// Counts the parts by a visit to every occurrence. Answers whether it counted anything.
bool CountByHand(const KIVIProduct_var& product, Counts& counts) {
  bool counted = false;
  for (const KIVIProduct_var& child : ChildrenOf(product)) {
    unsigned char flag = 0;
    Must(KIVIPrdProperties_var(child)->GetActivateBOM(flag));
    // Visits what is below a child just when the child counts. The child itself is counted when
    // nothing below it was, which covers parts as well as assemblies without counted content.
    if (flag && !CountByHand(child, counts)) ++counts[child->GetPartNumber().ConvertToChar()];
    counted |= flag;
  }
  return counted;
}

TEST(Quantities, AgreeWithACountOfEveryOccurrence) {
  ShowColumns({}, {"Part Number", "Quantity"});
  for (unsigned seed = 0; seed < 20; ++seed) {
    SCOPED_TRACE(seed);
    // The seed is the number of the round, so a failing round can be repeated exactly; the trace
    // above names it.
    std::mt19937 random(seed);
    std::vector<TestAssembly> levels;
    for (int i = 0; i < 8; ++i) {
      const TestAssembly next(("P" + std::to_string(i)).c_str());
      // P0 to P2 are parts; each later level gets 2 to 4 components from the levels before it, so
      // no product can contain itself.
      for (int n = i < 3 ? 0 : 2 + random() % 3; n > 0; --n) {
        next.Add(next.Root(), levels[random() % levels.size()]);
      }
      levels.push_back(next);
    }
    // Excludes or includes single occurrences, at any depth below any of the references.
    for (int n = 0; n < 8; ++n) {
      KIVIProduct_var some = levels[5 + random() % 3].Root();
      // Goes down one to three steps from P5, P6 or P7 and stops early at a product without
      // children.
      for (int depth = random() % 3; depth >= 0 && !ChildrenOf(some).empty(); --depth) {
        some = ChildrenOf(some)[random() % ChildrenOf(some).size()];
      }
      if (n > 0) {
        // The first of the eight changes deactivates an occurrence; of the others the fifth
        // includes one and the rest exclude one. Later changes can meet occurrences that were
        // changed before.
        SetCounted(some, n % 4 == 0);
      } else {
        Must(KIVIPrdGhost_var(some)->Deactivate());
      }
    }

    Counts inBill, byHand;
    for (const std::string& row : DataRows(levels.back().Root())) {
      // The frames have no columns and give empty rows, so these are skipped. In "P3|12" the first
      // two characters are the name and the quantity starts at position 3; this relies on names of
      // two characters.
      if (!row.empty()) inBill[row.substr(0, 2)] += std::stoi(row.substr(3));
    }
    CountByHand(levels.back().Root(), byHand);
    EXPECT_EQ(inBill, byHand);
    // The next round uses the same names again, so the documents of this one have to be closed
    // first.
    CloseAllDocuments();
  }
}

}  // namespace
