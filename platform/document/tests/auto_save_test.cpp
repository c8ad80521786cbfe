/*
 * Checks that the auto-save log brings back the work of a session that ended without closing, and
 * that it leaves files alone that it may not use. LoggedWord is a minimal record, and its
 * marshaller writes it to the log and reads it back. A new process that ends without resetting its
 * session plays the crash; the next Start on the same log repeats the records, which then appear
 * in Observed().calls. An orderly end removes the log.
 */
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "platform/document/KIVOmbAutoSaveManager.h"
#include "platform/document/tests/DocumentTest.h"
#include "platform/feature/KIVSpecModification.h"
#include "platform/system/KIVMarshalArchive.h"
#include "platform/system/KIVSessionState.h"
#include "platform/testing/NewProcess.h"

using Manager = KIVOmbAutoSaveManager;

/// A record whose redo repeats its word, if it was undone before, and then writes itself to the log
/// again, as real records do.
class LoggedWord final : public KIVSpecModification {
  KIV_CLASS(LoggedWord)

 public:
  explicit LoggedWord(const KIVUnicodeString& text) : word(text) {}

  void mRefuse(KIVSetSpec&) override { m_isUndone = true; }
  void mRedo(int, KIVSetSpec&) override {
    // The word is noted only for a record that was undone first and is repeated during a warm
    // start, so the list of calls proves both.
    if (m_isUndone && Manager::KIVWarmStartRunning())
      Observed().calls.push_back(word.ConvertToChar());
    // A record that is being repeated must not be logged again, or the log would grow with every
    // start.
    EXPECT_EQ(Manager::GetAutoSaveManager()->SaveToLogFile(this), S_FALSE);
  }

  const KIVUnicodeString word;

 private:
  bool m_isUndone = false;
};
KIV_DEFINE_CLASS(LoggedWord, KIVSpecModification, KIVImplementation)

class LoggedWordMarshaller final : public KIVMarshallableCorba {
  KIV_CLASS(LoggedWordMarshaller)

 public:
  int Marshal(KIVMarshalArchive& archive, int number) override {
    // This is the name under which the marshaller is registered below.
    archive.BeginWrite(number, "LoggedWord", GetImpl());
    archive.Write(KIV_var<LoggedWord>(this)->word);
    archive.EndWrite();
    return 0;
  }

  // Reads in the order in which Marshal wrote. The new record starts as not undone.
  KIVBaseUnknown_var Unmarshal(KIVMarshalArchive& archive, KIVBaseUnknown*, int number) override {
    int ident = 0;
    KIVUnicodeString word;
    archive.BeginRead(number, nullptr, ident);
    archive.Read(word);
    archive.EndRead();
    return KIVNew<LoggedWord>(word);
  }
};
KIV_DEFINE_CLASS(LoggedWordMarshaller, KIVBaseUnknown, KIVCodeExtension, "LoggedWord")
KIV_TIE(KIVMarshallableCorba, LoggedWordMarshaller)

namespace {

using testing::ElementsAre;

HRESULT Log(const char* word) {
  return Manager::GetAutoSaveManager()->SaveToLogFile(KIVNew<LoggedWord>(word));
}

// Three sessions share one log. The first leaves "first" and a damaged "torn", the second repeats
// "first" and adds "second", and the third repeats both.
TEST(AutoSave, RepeatsWhatACrashLeftUpToTheLastWholeRecord) {
  const TemporaryFolder folder;
  EXPECT_EQ(Manager::GetAutoSaveManager(), nullptr);
  EXPECT_TRUE(InNewProcess([&] {
    Manager::Start(folder.File("log"));
    EXPECT_EQ(Log("first"), S_OK);
    Manager::GetAutoSaveManager()->ActiveRegister(0);
    // While recording is switched off, a record is passed over with S_FALSE, which is no failure.
    EXPECT_EQ(Log("unrecorded"), S_FALSE);
    Manager::GetAutoSaveManager()->ActiveRegister(1);
    EXPECT_EQ(Log("torn"), S_OK);
  }));
  const std::string log = folder.Read("log");
  // Three bytes less damage the last record but leave the one before it whole.
  folder.Write("log", log.substr(0, log.size() - 3));

  EXPECT_TRUE(InNewProcess([&] {
    Manager::Start(folder.File("log"));
    EXPECT_THAT(Observed().calls, ElementsAre("first"));
    EXPECT_EQ(Log("second"), S_OK);
  }));

  Manager::Start(folder.File("log"));
  // "second" is found, so it was not written behind the remains of "torn", where a reader would
  // have stopped.
  EXPECT_THAT(Observed().calls, ElementsAre("first", "second"));
  EXPECT_FALSE(Manager::KIVWarmStartRunning());
  KIVResetSession();
  EXPECT_FALSE(folder.Has("log"));
}

TEST(AutoSave, StaysOffRatherThanReplaceAnotherFile) {
  const TemporaryFolder folder;
  // The text doesn't begin as a log does, so the file must be neither repeated nor overwritten,
  // nor removed at the end.
  Manager::Start(folder.Write("notes", "somebody's work"));
  EXPECT_FALSE(Manager::KIVAutoSaveRunning());
  KIVResetSession();
  EXPECT_EQ(folder.Read("notes"), "somebody's work");
}

TEST(AutoSave, StaysOffWhileAnotherSessionWritesTheLog) {
  const TemporaryFolder folder;
  const KIVUnicodeString log = folder.Write("log", "KIV auto-save log 1\n");
  const int other = open(log.ConvertToChar(), O_RDWR);
  // A lock of flock belongs to the opened file, not to the process. This second opening therefore
  // keeps the manager out even within one process.
  ASSERT_EQ(flock(other, LOCK_EX), 0);
  Manager::Start(log);
  EXPECT_FALSE(Manager::KIVAutoSaveRunning());
  KIVResetSession();
  // A session that has stayed off must not remove the log of the one that writes it.
  EXPECT_TRUE(folder.Has("log"));
  // Closing gives up the lock, and the same Start now succeeds.
  close(other);
  Manager::Start(log);
  EXPECT_TRUE(Manager::KIVAutoSaveRunning());
  KIVResetSession();
}

}  // namespace
