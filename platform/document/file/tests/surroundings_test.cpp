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
#include "platform/system/KIVScratchFile.h"
#include "platform/system/KIVThread.h"
#include "platform/testing/NewProcess.h"
#include "platform/testing/TemporaryFolder.h"

namespace {
bool refusesLocks = false;
}

/// Takes the place of that of the system, for the library too.
extern "C" int fcntl(int file, int command, ...) {
  if (refusesLocks && command == F_OFD_SETLK) {
    errno = EACCES;  // as some shares answer always, and all for a file that somebody has locked
    return -1;
  }
  va_list arguments;
  va_start(arguments, command);
  void* const argument = va_arg(arguments, void*);
  va_end(arguments);
  return static_cast<int>(syscall(SYS_fcntl, file, command, argument));
}

namespace {

TEST(Surroundings, AFileIsMadeWhereEachLockIsRefused) {
  const TemporaryFolder folder;
  refusesLocks = true;
  {
    KIVScratchFile file(folder.File("Bolt").ConvertToChar(), KIVScratchFile::Readers::AsUsual);
    EXPECT_TRUE(file.BecomeTarget());
  }
  refusesLocks = false;
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path()), {}), 1);
}

/// What the program writes there would end in it.
TEST(Surroundings, AFileNeverTakesTheNumberOfAClosedErrorOutput) {
  const TemporaryFolder folder;
  EXPECT_TRUE(InNewProcess([&] {
    close(STDERR_FILENO);
    const KIVOpenFile file(folder.File("Bolt").ConvertToChar(), O_WRONLY | O_CREAT, 0600);
    EXPECT_GT(file, STDERR_FILENO);
  }));
}

TEST(Surroundings, SqliteIsAskedWhetherItCanWorkOnThreads) {
  for (const bool isStarted : {false, true}) {
    EXPECT_TRUE(InNewProcess([&] {
      // Refused after an earlier test of this process.
      if (sqlite3_config(SQLITE_CONFIG_SINGLETHREAD) != SQLITE_OK) return;
      if (isStarted) sqlite3_initialize();
      EXPECT_EQ(KIVSqliteDatabase::CanWorkOnThreads(), !isStarted);
    }));
  }
}

TEST(Surroundings, AStackThatTheProgramHasMadeIsNotShort) {
  static bool isShort = true;
  std::vector<char> stack(1 << 20);
  ucontext_t here, there;
  getcontext(&there);
  there.uc_stack.ss_sp = stack.data();
  there.uc_stack.ss_size = stack.size();
  there.uc_link = &here;
  makecontext(
      &there, [] { isShort = KIVIsStackShort(); }, 0);
  swapcontext(&here, &there);
  EXPECT_FALSE(isShort);
}

}  // namespace
