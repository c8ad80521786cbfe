/*
 * Writes workbooks into a temporary folder that already holds an older file, and reads the result
 * back as text. The fixture links a sheet object to a site that carries the path. In SetCell, the
 * fourth argument is kYes for the first cell of a workbook and the fifth is kYes for the call that
 * finishes it. A workbook that fails or is abandoned must leave the older file as it was, so the
 * tests compare its content and count the files in the folder. Two tests skip the sheet object and
 * use the workbook class directly, in a process of their own.
 */
#include <gmock/gmock.h>

#include <sys/resource.h>
#include <unistd.h>

#include <atomic>
#include <clocale>
#include <csignal>
#include <thread>

#include "platform/feature/KIVSpecServices.h"
#include "platform/knowledge/KIVCkeWorkbook.h"
#include "platform/knowledge/KIVICkeParmFactory.h"
#include "platform/knowledge/KIVICkeSheet.h"
#include "platform/system/KIVFiles.h"
#include "platform/system/LifeCycleObject.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/ReadWorkbook.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/testing/ScratchDocument.h"

namespace {

constexpr KIVCke::Boolean kYes = KIVCke::True, kNo = KIVCke::False;

struct Sheet : testing::Test {
  // The members are initialised before this body runs, so both the sheet and its site exist here.
  Sheet() { KIVICkeOleSheet_var(sheet)->SetLinkedObject(site); }

  long CountFiles() const {
    return std::distance(std::filesystem::directory_iterator(folder.Path()), {});
  }

  // The order of the members matters: the path needs the folder, the sheet needs the document, and
  // the site needs the path and the document.
  const TemporaryFolder folder;
  const KIVUnicodeString path = folder.Write("Bill.xlsx", "older bill");
  ScratchDocument document;
  const KIVICkeSheet_var sheet = KIVICkeParmFactory_var(document.Container())->CreateSheet("", 1);
  const KIVISpecObject_var site =
      KIVCreateOleLinkedObject(path, document.Container(), "KIVOleSite", "Literals.feat", 0, 1);
};

TEST_F(Sheet, WritesAWorkbookInWhichEveryTextSurvives) {
  const std::string longest = "A text that is wider than a column takes a second line instead";
  ASSERT_EQ(sheet->SetCell(1, 1, "Bill", kYes, kNo), S_OK);
  EXPECT_EQ(sheet->SetTitleRow(2), S_OK);
  std::string expected =
      "landscape 1 x 0 pages\neach page repeats $2:$2\nA holds 8\nB holds 63\nA1 s Bill\n";
  int row = 2;
  // Texts that look like numbers, formulas or markup must come back as strings, marked s, beside
  // real numbers, marked n. The first round has row 3 and expects "A3 n 3.5" and "B3 s 12". The
  // call of c_str keeps every element a const char*, as a braced list in a loop needs one type.
  for (const std::string text : {"12", "4711.25", "007", "=A1", "1.10", "Geh\u00e4use <&>", "-0",
                                 "one\ntwo", longest.c_str()}) {
    ++row;
    EXPECT_EQ(sheet->SetNumber(row, 1, row + 0.5), S_OK);
    EXPECT_EQ(sheet->SetCell(row, 2, text.c_str(), kNo, kNo), S_OK);
    const std::string place = std::to_string(row);
    expected += "A" + place + " n " + place + ".5\nB" + place + " s " + text + '\n';
  }
  // XML 1.0 allows neither U+FFFE nor U+FFFF, so each one comes back as the replacement character
  // U+FFFD.
  EXPECT_EQ(sheet->SetCell(++row, 2, "no letters: \uFFFE\uFFFF", kNo, kNo), S_OK);
  expected += "B" + std::to_string(row) + " s no letters: \uFFFD\uFFFD\n";
  // The finishing call brings an empty text, for which the expected listing has no cell.
  ASSERT_EQ(sheet->SetCell(row + 1, 1, "", kNo, kYes), S_OK);
  LifeCycleObject_var(sheet)->remove(0);
  EXPECT_TRUE(site->IsNull());
  EXPECT_EQ(CountFiles(), 1);
  EXPECT_EQ(ReadWorkbook(path), expected);
}

/// Programs with windows mostly switch the C library to their user's language, as this test does.
TEST_F(Sheet, HasPointsInItsNumbersAlsoInAProgramThatWritesCommas) {
  const KIVUnicodeString german = folder.File("de_DE.UTF-8");
  // The exit status can be ignored, because setlocale below fails if no locale was built.
  const std::string make = "localedef -i de_DE -f UTF-8 " + std::string(german.ConvertToChar());
  (void)std::system(make.c_str());
  const ScopedEnv place("LOCPATH", folder.Path().c_str());
  if (!std::setlocale(LC_ALL, "de_DE.UTF-8")) GTEST_SKIP() << "the package locales is missing";
  KIVUnicodeString half;
  half.BuildFromNum(12.5);
  EXPECT_EQ(half, "12.5");
  ASSERT_EQ(sheet->SetCell(1, 1, "Bill", kYes, kNo), S_OK);
  EXPECT_EQ(sheet->SetNumber(2, 1, 12.5), S_OK);
  EXPECT_EQ(sheet->SetCell(3, 1, "", kNo, kYes), S_OK);
  // The locale belongs to the whole process, so it is set back before the file is read and other
  // tests run.
  std::setlocale(LC_ALL, "C");
  EXPECT_THAT(ReadWorkbook(path), testing::HasSubstr("A2 n 12.5\n"));
}

TEST_F(Sheet, AFailedOrAbandonedOneLeavesTheOldFile) {
  // Rows and columns count from 1. A sheet has 1048576 rows, so 1048577 is one too many, and a
  // cell holds at most 32767 characters. Column 65537 would turn into 1 if it were cut to 16 bits.
  const struct {
    int row, column, length;
  } impossible[] = {{0, 1, 1}, {1, 65537, 1}, {1048577, 1, 1}, {1, 1, 40000}};
  for (const auto& cell : impossible) {
    ASSERT_EQ(sheet->SetCell(1, 1, "Bill", kYes, kNo), S_OK);
    EXPECT_TRUE(
        FAILED(sheet->SetCell(cell.row, cell.column, std::string(cell.length, 'x'), kNo, kNo)));
    // One refused cell spoils the whole workbook: the finishing call fails too, although its own
    // cell is valid. The next round can still begin a new one.
    EXPECT_EQ(sheet->SetCell(2, 1, "", kNo, kYes), E_FAIL);
  }
  ASSERT_EQ(sheet->SetCell(1, 1, "Bill", kYes, kNo), S_OK);
  // Removes the sheet between the first cell and the finish. After that, even a call that begins
  // and finishes at once is refused.
  LifeCycleObject_var(sheet)->remove(0);
  EXPECT_EQ(sheet->SetCell(1, 1, "Bill", kYes, kYes), E_FAIL);
  EXPECT_EQ(folder.Read("Bill.xlsx"), "older bill");
  EXPECT_EQ(CountFiles(), 1);
}

HRESULT WriteLongSheet(const KIVUnicodeString& path) {
  KIVCkeWorkbook book(KIVToPath(path));
  // The result of each Write is dropped, so callers learn of a failure from Close alone.
  for (int row = 1; row < 5000; ++row) (void)book.Write(row, 1, "the same");
  return book.Close();
}

/// The disk has room for the finished file, but not for the temporary files that libxlsxwriter
/// makes before.
TEST_F(Sheet, IsRefusedWhereThereIsNoRoomForWhatItsWriterMakesInBetween) {
  EXPECT_TRUE(InNewProcess([&] {
    ASSERT_EQ(WriteLongSheet(path), S_OK);
    const std::string whole = folder.Read("Bill.xlsx");
    // By default this signal ends a process that writes past its file size limit. When it is
    // ignored, the write fails with an error instead, which Close can report.
    signal(SIGXFSZ, SIG_IGN);
    // The limit holds for each file by itself. One byte more than the finished file leaves room
    // for that file, but not for a larger one made on the way.
    const rlimit small{whole.size() + 1, RLIM_INFINITY};
    ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &small), 0);
    EXPECT_EQ(WriteLongSheet(path), E_FAIL);
    EXPECT_TRUE(folder.Read("Bill.xlsx") == whole);
    EXPECT_EQ(CountFiles(), 1);
  }));
}

TEST_F(Sheet, HoldsNothingThatTheProgramWritesToItsClosedErrorOutput) {
  EXPECT_TRUE(InNewProcess([&] {
    // A newly opened file gets the lowest free descriptor. With number 2 free, a file of the
    // writer could receive it, and the lines of the thread below would land in the workbook.
    close(STDERR_FILENO);
    std::atomic<bool> isOver = false;
    std::thread log([&] {
      while (!isOver) (void)!write(STDERR_FILENO, "all is well\n", 12);
    });
    EXPECT_EQ(WriteLongSheet(path), S_OK);
    isOver = true;
    // The thread must be joined before it is destroyed, or the program would be terminated.
    log.join();
  }));
  EXPECT_THAT(ReadWorkbook(path), testing::HasSubstr("A4999 s the same\n"));
}

TEST_F(Sheet, RefusesPathsThatCannotBeWritten) {
  EXPECT_EQ(sheet->CheckPath(path), kYes);
  EXPECT_EQ(sheet->CheckPath(folder.File("New.xlsx")), kYes);
  EXPECT_EQ(sheet->CheckPath(""), kNo);
  EXPECT_EQ(sheet->CheckPath(folder.Path().string()), kNo);
  EXPECT_EQ(sheet->CheckPath(path + "/Below.xlsx"), kNo);
  // Checking New.xlsx must not create it, so the older file is still the only one.
  EXPECT_EQ(CountFiles(), 1);

  ASSERT_EQ(sheet->SetCell(1, 1, "Bill", kYes, kNo), S_OK);
  // The folder vanishes after the first cell, so the failure can only show in a later call.
  std::filesystem::remove_all(folder.Path());
  EXPECT_EQ(sheet->SetCell(2, 1, "", kNo, kYes), E_FAIL);
}

}  // namespace
