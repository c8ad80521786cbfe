// What the program or the system around the library has set up for itself.

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sqlite3.h>
#include <sys/syscall.h>
#include <ucontext.h>
#include <unistd.h>

#include <cerrno>
#include <cstdarg>
#include <filesystem>

#include "platform/document/file/KIVSqlite.h"
#include "platform/document/file/tests/FileTestModel.h"
#include "platform/system/KIVScratchFile.h"
#include "platform/system/KIVThread.h"

namespace {

/// The error with which the disk refuses a lock; 0 when it has locks.
int refusal = 0;

// Both replacements below end here. A lock command fails with `refusal` only for a file that lies
// directly in a folder called "share", so databases and scratch files elsewhere keep their locks
// while a test runs.
int Control(int file, int command, void* argument) {
  const bool isOfLocks =
      command == F_GETLK || command == F_SETLK || command == F_OFD_GETLK || command == F_OFD_SETLK;
  if (refusal != 0 && isOfLocks) {
    std::error_code isNone;
    // The link in /proc gives the path behind the number. If it can't be read, the path is empty,
    // its parent is not "share", and the call goes on to the kernel.
    const auto path =
        std::filesystem::read_symlink("/proc/self/fd/" + std::to_string(file), isNone);
    if (path.parent_path().filename() == "share") {
      errno = refusal;
      return -1;
    }
  }
  // A call of fcntl would come back to this function, so the request goes to the kernel directly.
  return static_cast<int>(syscall(SYS_fcntl, file, command, argument));
}

}  // namespace

// These two functions take the place of the system's, also for the libraries.

extern "C" int fcntl(int file, int command, ...) {
  va_list arguments;
  va_start(arguments, command);
  void* const argument = va_arg(arguments, void*);
  va_end(arguments);
  return Control(file, command, argument);
}

extern "C" int fcntl64(int file, int command, ...) {
  va_list arguments;
  va_start(arguments, command);
  void* const argument = va_arg(arguments, void*);
  va_end(arguments);
  return Control(file, command, argument);
}

namespace file_test {
namespace {

class WithoutLocks : public testing::TestWithParam<int> {
 protected:
  // The variable outlives the fixture. Without this, later tests of the process would run without
  // locks too.
  ~WithoutLocks() override { refusal = 0; }

  const TemporaryFolder m_folder;
  const KIVUnicodeString m_path = m_folder.File("share/A.KIVProcess");
};
INSTANTIATE_TEST_SUITE_P(, WithoutLocks, testing::Values(ENOLCK, ENOSYS, EACCES, EAGAIN));

// A first save needs no lock because nobody else can have the file yet. Saving again over an
// existing file is refused, but the changed document can still go to a new path.
TEST_P(WithoutLocks, ADocumentIsSavedOnceAndRead) {
  refusal = GetParam();
  KIVDocument* document = NewDocument(m_path);
  NewThing(document, "thing");
  Save(document);
  // The document is alone in its folder: the save has left no journal or other helper beside it.
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(m_folder.Path() / "share"), {}), 1);
  Close(document);

  document = Open(m_path);
  Member(document, "thing").SetText("Text", "changed");
  EXPECT_EQ(SaveError(document), "ERR_2013") << "two users could replace each other's work";
  EXPECT_EQ(KIVDocumentServices::SaveAs(document, m_folder.File("share/B.KIVProcess")), S_OK);
}

TEST_P(WithoutLocks, AnInterruptedSaveIsRolledBackInACopy) {
  KIVDocument* const document = NewDocument(m_path);
  NewThing(document, "thing").SetText("Text", std::string(50'000, 'x'));
  Save(document);
  const std::string saved = Everything(document);
  Close(document);
  ASSERT_TRUE(InNewProcess([&] {
    // Closing the database would roll the update back and delete the journal. The process ends
    // without that, as in a crash.
    auto* const neverClosed = new KIVSqliteDatabase(m_path.ConvertToChar());
    // With a cache of one page, SQLite must write changed pages to the file before any commit. The
    // file then holds half an update, and the old pages lie in the journal.
    neverClosed->Execute(
        "PRAGMA cache_size = 1; BEGIN; UPDATE block SET features = zeroblob(90000)");
  }));
  refusal = GetParam();
  EXPECT_EQ(Everything(Open(m_path)), saved);
  // The journal is still there, so the reading has not repaired the original in place.
  EXPECT_TRUE(m_folder.Has("share/A.KIVProcess-journal"));
}

/// A program without an error output still writes there. If a document file had that number, it
/// would get the text.
TEST(Surroundings, AFileNeverTakesTheNumberOfAClosedErrorOutput) {
  const TemporaryFolder folder;
  EXPECT_TRUE(InNewProcess([&] {
    // This makes 2 the lowest free number, which the system would give to the next file that is
    // opened.
    close(STDERR_FILENO);
    const KIVOpenFile file(folder.File("Bolt").ConvertToChar(), O_WRONLY | O_CREAT, 0600);
    EXPECT_GT(file, STDERR_FILENO);
  }));
}

TEST(Surroundings, SqliteIsAskedWhetherItCanWorkOnThreads) {
  for (const bool isStarted : {false, true}) {
    EXPECT_TRUE(InNewProcess([&] {
      // SQLite refuses this when an earlier test of this process has used it.
      if (sqlite3_config(SQLITE_CONFIG_SINGLETHREAD) != SQLITE_OK) return;
      // SQLite takes a new threading mode only before it is initialized. The single-thread mode
      // set above can therefore still be replaced in the first round, but not in the second.
      if (isStarted) sqlite3_initialize();
      EXPECT_EQ(KIVSqliteDatabase::CanWorkOnThreads(), !isStarted);
    }));
  }
}

TEST(Surroundings, AStackThatTheProgramHasMadeIsNotShort) {
  // It starts as true, so the test also fails if the function never runs on the new stack. It is
  // static because makecontext takes a plain function, which can't capture.
  static bool isShort = true;
  std::vector<char> stack(1 << 20);
  ucontext_t here, there;
  getcontext(&there);
  there.uc_stack.ss_sp = stack.data();
  there.uc_stack.ss_size = stack.size();
  // When the function returns, control comes back to `here`, behind swapcontext.
  there.uc_link = &here;
  makecontext(
      &there, [] { isShort = KIVIsStackShort(); }, 0);
  swapcontext(&here, &there);
  EXPECT_FALSE(isShort);
}

}  // namespace
}  // namespace file_test
