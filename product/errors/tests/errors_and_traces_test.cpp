/*
 * Exercises the assembly errors, the error popup and the two trace classes through their public
 * calls. Tests that depend on exact texts or severities first install a small catalog of their
 * own, while the others use the installed one. Popups are checked through the dialogs that
 * KIVDialogScript has recorded. The error list, the handler, the trace switches and the indent are
 * shared state, so the order of calls within a test matters.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <climits>
#include <string>
#include <vector>

#include "platform/frame/KIVDialogScript.h"
#include "platform/system/KIVError.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/testing/TemporaryFolder.h"
#include "product/errors/KIVAsmCout.h"
#include "product/errors/KIVAsmError.h"
#include "product/errors/KIVAsmIOCout.h"
#include "product/errors/KIVPrdErrorPopup.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;

// Also the first number above the catalog's range, which the tests below take as 0 to 40.
constexpr KIVAsmErrorId kBuiltIn = 41;

/// While it exists, the message catalog has this text in place of the installed one.
struct OwnCatalog {
  explicit OwnCatalog(const std::string& text) {
    folder.Write("messages/PRDCmdWorkshop.txt", text);
    // The reset makes the next search load the catalog again. By now the members are initialised,
    // so "KIVDataPath" already points to the folder.
    KIVResetSession();
  }
  // Must be declared before `path`, whose initializer reads it. On destruction the variable is
  // then restored before the folder goes.
  TemporaryFolder folder;
  ScopedEnv path{"KIVDataPath", folder.Path().c_str()};
};

TEST(KIVAsmError, ParametersFillTheShortMessageFirst) {
  const OwnCatalog catalog(
      "PRDCmdWorkshop.ERRShort1 = %% of %%\n"
      "PRDCmdWorkshop.ERRLong1 = <%%>\n");
  // In the third case the parameter "%%" is not filled again by the 3, 'x' passes on to the long
  // message, and "spare" is left over. The numbers test both limits: 1000000000 is still shown and
  // 1000000001 is not; -999999999 has ten characters and is shown, -1000000000 has eleven and is
  // not.
  const struct {
    std::vector<KIVAsmErrorParam> params;
    const char *shortMessage, *longMessage;
  } cases[] = {
      {{}, "%% of %%", "<%%>"},
      {{"Bolt"}, "Bolt of %%", "<%%>"},
      {{"%%", 3, 'x', "spare"}, "%% of 3", "<x>"},
      {{1'000'000'000, 1'000'000'001}, "1000000000 of *********", "<%%>"},
      {{-999'999'999, -1'000'000'000, INT_MIN}, "-999999999 of *********", "<*********>"},
  };
  for (const auto& c : cases) {
    const KIVAsmError* const error = KIVAsmError::Raise(1, c.params.size(), c.params.data());
    ASSERT_NE(error, nullptr);
    EXPECT_EQ(error->GetShortMessage(), c.shortMessage);
    EXPECT_EQ(error->GetLongMessage(), c.longMessage);
  }
}

TEST(KIVAsmError, BearsWithAnOddOrMissingCatalog) {
  // Severity 7 lies outside the enumeration and counts as severe. Number 40 has no entry at all
  // and counts as information.
  const OwnCatalog catalog("PRDCmdWorkshop.ERRSev1 = 1\nPRDCmdWorkshop.ERRSev2 = 7\n");
  EXPECT_EQ(KIVAsmError::SearchIntoCatalog(1)->GetSeverity(), KIVAsmErrorWarning);
  EXPECT_EQ(KIVAsmError::SearchIntoCatalog(2)->GetSeverity(), KIVAsmErrorSevere);
  EXPECT_EQ(KIVAsmError::SearchIntoCatalog(40)->GetSeverity(), KIVAsmErrorInformation);

  // With no catalog file left, even number 1 is unknown after the reset, and the built-in error
  // answers.
  std::filesystem::remove_all(catalog.folder.Path() / "messages");
  KIVResetSession();
  EXPECT_EQ(KIVAsmError::RaiseAndQuery(1, KIVAsmErrorModeKeep).GetErrorId(), kBuiltIn);
}

TEST(KIVAsmError, EveryNumberHasItsTexts) {
  for (KIVAsmErrorId id = 0; id < kBuiltIn; ++id) {
    const KIVAsmError error = KIVAsmError::RaiseAndQuery(id, KIVAsmErrorModeRemove);
    EXPECT_EQ(error.GetErrorId(), id);
    EXPECT_FALSE(error.GetShortMessage().IsEmpty() || error.GetLongMessage().IsEmpty()) << id;
  }
}

TEST(KIVAsmError, TheModeDecidesWhatAQueryLeaves) {
  for (const KIVAsmErrorId id : {1, 2, 3}) KIVAsmError::Raise(id, 0, nullptr);
  EXPECT_EQ(KIVAsmError::Query(KIVAsmErrorModeKeep, 1), 1);
  // Index 4 lies beyond the three errors. The built-in error answers, and the fatal mode does not
  // end the process.
  EXPECT_EQ(KIVAsmError::Query(KIVAsmErrorModeFatal, 4), kBuiltIn);
  // The numbers just outside the catalog on either side add nothing to the list.
  for (const KIVAsmErrorId unknown : {-1, kBuiltIn}) {
    EXPECT_EQ(KIVAsmError::RaiseAndQuery(unknown, KIVAsmErrorModeRemove).GetErrorId(), kBuiltIn);
  }
  EXPECT_EQ(KIVAsmError::Count(), 3u);

  // Raising from within the handler shows when it runs. Removing 3 does not call it and leaves 1,
  // 2. Mode 3 calls it for 2, which gives 1, 2, 12, and then removes 2 rather than the newest, so
  // 1, 12 remain.
  KIVAsmError::SetHandler(
      [](KIVAsmError* error) { KIVAsmError::Raise(error->GetErrorId() + 10, 0, nullptr); });
  EXPECT_EQ(KIVAsmError::Query(KIVAsmErrorModeRemove, 0), 3);
  EXPECT_EQ(KIVAsmError::Query(static_cast<KIVAsmErrorMode>(3), 0), 2);
  EXPECT_EQ(KIVAsmError::Count(), 2u);
  EXPECT_EQ(KIVAsmError::Query(KIVAsmErrorModeKeep, 0), 12);
}

TEST(KIVAsmErrorDeathTest, AFatalQueryEndsTheProcessAfterTheHandler) {
  KIVAsmError::SetHandler([](KIVAsmError*) { std::fputs("handled", stderr); });
  // The statement runs in a child process, which must exit with code 100 and have written
  // "handled" to its error stream.
  EXPECT_EXIT(KIVAsmError::RaiseAndQuery(1, KIVAsmErrorModeFatal), testing::ExitedWithCode(100),
              "handled");
}

TEST(KIVPrdErrorPopup, ShowsTheErrorUnderTheTitleOfItsKind) {
  KIVAsmError* const done = KIVAsmError::Raise(0, 0, nullptr);
  KIVError missing("ProductERR_910", "KIVProductErrorCatalog");
  new KIVPrdErrorPopup("Report", done);
  new KIVPrdErrorPopup(&missing);
  // The same error is shown again with another type. The first popup keeps its error title, since
  // it was filled when it was made.
  missing.SetInformationOnErrorType(KIVErrorTypeWarning);
  new KIVPrdErrorPopup(&missing);
  // May live on the stack: it is never shown, so no confirmation deletes it. The list below
  // accordingly has three entries.
  const KIVPrdErrorPopup nothing(nullptr);

  EXPECT_THAT(KIVDialogScript::GetShown(),
              ElementsAre("Information: [information] Done\n\n" + done->GetLongMessage() + " -> OK",
                          "Error: [error] " + missing.GetNLSMessage() + " -> OK",
                          "Warning: [warning] " + missing.GetNLSMessage() + " -> OK"));
}

TEST(KIVAsmCout, TheFileSwitchesTracesByName) {
  const TemporaryFolder folder;
  // Only lines between "*tracetog 1" and the next line with an asterisk or the end count, so both
  // "Early" lines are ignored. A tab may separate name and level, and a remark may follow. Both
  // "Tail" texts lie beyond the length that is read of a line, and must not be taken for lines of
  // their own.
  const std::string text =
      "Early 1\n*tracetog 2\nEarly 2\n*tracetog 1\n"
      "Update\t2 and a remark\r\n\nNoLevel\nBad level\n*other 1\n" +
      std::string(254, 'x') + "Tail 1\n" + "Load 1" + std::string(300, ' ') + "Tail 1\nLast 3";
  const ScopedEnv trace("CTRACE", folder.Write("switches", text).ConvertToChar());
  KIVAsmCout::traceset();

  EXPECT_TRUE(KIVAsmCout::tracetog("Load", 1));
  EXPECT_TRUE(KIVAsmCout::tracetog("Last", 3));
  for (const char* absent : {"Early", "NoLevel", "Bad", "*other", "Tail"}) {
    EXPECT_FALSE(KIVAsmCout::tracetog(absent, 0)) << absent;
  }
  // A trace is on up to its level: 2 answers true for 2 and false for 3, until traceadd raises it.
  EXPECT_TRUE(KIVAsmCout::tracetog("Update", 2));
  EXPECT_FALSE(KIVAsmCout::tracetog("Update", 3));
  KIVAsmCout::traceadd("Update", 3);
  EXPECT_TRUE(KIVAsmCout::tracetog("Update", 3));
  EXPECT_EQ(KIVAsmCout::traceoff(), 1);
  EXPECT_FALSE(KIVAsmCout::tracetog("Update", 1));
}

TEST(KIVAsmCout, TheIndentShowsTheDepth) {
  // The depth does not fall below zero. The pointer is kept, because later calls rewrite the same
  // text.
  const char* const indent = KIVAsmCout::GetIndent(-1);
  EXPECT_STREQ(indent, "00");
  KIVAsmCout::GetIndent(1);
  EXPECT_STREQ(KIVAsmCout::GetIndent(1), "02 . .");
  // The depth is now 502, too deep to draw, which ">>" marks. It is still counted in full, so 501
  // steps back lead to 1.
  for (int i = 0; i < 500; ++i) KIVAsmCout::GetIndent(1);
  EXPECT_THAT(indent, EndsWith(" . .>>"));
  for (int i = 0; i < 501; ++i) KIVAsmCout::GetIndent(-1);
  EXPECT_STREQ(KIVAsmCout::GetIndent(0), "01 .");
}

TEST(KIVAsmIOCout, DropsWhatDoesNotFitInTheLine) {
  KIVAsmIOCout out;
  out << KIVUnicodeString("at ") << 3 << " " << 0.5f << 1e200 << static_cast<const char*>(nullptr);
  EXPECT_STREQ(out.flush(), "at 3 0.500000");
  const std::string start(200, 'a'), fits(54, 'c');
  // Writing after flush begins a new line, so nothing of "at 3" remains.
  out << start.c_str() << std::string(55, 'b').c_str() << fits.c_str();
  EXPECT_EQ(out.flush(), start + fits);
}

}  // namespace
