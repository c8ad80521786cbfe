/*
 * Checks the states that live as long as a session, values put back at the end of a scope, and the
 * error log with its abend report. The small structs ask for session states from their
 * constructors and destructors, and two of them record their end in `g_events`. `KIVResetSession`
 * ends the states and empties the log.
 */
#include <gmock/gmock.h>

#include "platform/system/KIVAssert.h"
#include "platform/system/KIVLog.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/ScopedEnv.h"
#include "platform/testing/TemporaryFolder.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

std::vector<std::string> g_events;

struct Counter {
  ~Counter() { g_events.push_back("counter " + std::to_string(value)); }
  int value = 0;
};

struct Owner {
  void BeforeSessionEnds() { KIVSessionState<Counter>().value += 10; }
  ~Owner() {
    // While it is being destroyed, the owner must still be the one that the session gives, not
    // replaced by a second one.
    g_events.push_back(&KIVSessionState<Owner>() == this ? "owner" : "another owner");
    ++KIVSessionState<Counter>().value;
  }
};

template <int side>
struct Clinging {
  // Each of the two destructors asks for the other state, so a reset that ended every state that
  // comes back would never finish.
  ~Clinging() { KIVSessionState<Clinging<1 - side>>(); }
  bool isUsed = false;
};

struct SelfMade {
  SelfMade() { KIVSessionState<SelfMade>(); }
};

TEST(Session, EndsItsStatesLastMadeFirstAlsoThoseThatComeBack) {
  g_events.clear();
  KIVSessionState<Owner>();
  KIVSessionState<Counter>().value = 5;
  KIVResetSession();
  // `BeforeSessionEnds` runs while both states live: 5 + 10 = 15. The counter, made last, ends
  // first. The destructor of the owner then gets a new counter at 0 and raises it to 1, and the
  // same reset must end that one too.
  EXPECT_THAT(g_events, ElementsAre("counter 15", "owner", "counter 1"));
  EXPECT_EQ(KIVExistingSessionState<Counter>(), nullptr);
}

TEST(Session, RingsOfStatesNeitherHangNorOverflow) {
  KIVSessionState<Clinging<0>>().isUsed = true;
  KIVResetSession();
  EXPECT_FALSE(KIVSessionState<Clinging<0>>().isUsed);
  EXPECT_THROW(KIVSessionState<SelfMade>(), KIVAssertionFailed);
}

TEST(Session, AScopedValueComesBackWhenACallThrows) {
  int mode = 1;
  try {
    const KIVScopedValue scope(mode, 2);
    // The scope has set `mode` to 2, so this throws, and the unwinding must bring back 1 before
    // the last check.
    KIV_ASSERT(mode == 1);
    FAIL();
  } catch (const KIVAssertionFailed& failure) {
    EXPECT_STREQ(failure.what(), "AssertionFailed:mode == 1");
  }
  EXPECT_EQ(mode, 1);
}

TEST(Log, GoesOnInTheFileThatIsNamedForIt) {
  const TemporaryFolder folder;
  const ScopedEnv log("KIVErrorLog", folder.File("log").ConvertToChar());
  folder.Write("log", "earlier\n");
  EXPECT_TRUE(KIVAttempt("This", [] {}));
  EXPECT_FALSE(KIVAttempt("This", [] { throw std::runtime_error("on purpose"); }));
  // A thrown `int` carries no message, so its log line ends after "failed".
  EXPECT_FALSE(KIVAttempt("That", [] { throw 1; }));
  EXPECT_EQ(folder.Read("log"), "earlier\nThis failed: on purpose\nThat failed\n");
}

TEST(Log, KeepsTheNewestLinesOfTheSession) {
  for (int line = 1; line <= 1001; ++line) KIVSysLogAbend(std::to_string(line).c_str());
  KIVSysCheckFailure("odd", "here.cpp", 7);
  const KIVListValKIVString log = KIVGetLog();
  ASSERT_EQ(log.Size(), 1000);
  // The loop and the check failure write 1002 lines. The log keeps 1000, so "1" and "2" are gone.
  EXPECT_EQ(log[1], "3");
  EXPECT_EQ(log[1000], "odd (here.cpp:7)");
  KIVResetSession();
  EXPECT_TRUE(KIVGetLog().IsEmpty());
}

TEST(Log, TheReportOfAnAbnormalEndHasItsSectionsInOrder) {
  struct Part final : KIVAbendInfo {
    Part(int section, const char* text) : KIVAbendInfo(section), text(text) {}
    const char* Dump() override { return text; }
    const char* text;
  };
  KIVAbendInfo::SetInformationSpecs(901, "Documents");
  const Part last(902, "two"), first(901, "one\n");
  // This part ends with its statement, so its text must not stand between the others. The section
  // numbers decide the order, not the order of construction, and "two" gets the line end that it
  // lacks.
  Part(901, "gone");
  EXPECT_THAT(KIVAbendInfo::BuildReport(), HasSubstr("Documents\none\ntwo\n"));
}

}  // namespace
