/*
 * Runs work in a forked child and turns the way the child ends into an assertion result. The child
 * tells its outcome by its exit code alone, while its messages go to the output that it shares
 * with the parent.
 */
#include "platform/testing/NewProcess.h"

#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstring>

#include "platform/system/KIVSessionState.h"

namespace {

int CountFailures() {
  const testing::TestResult& result =
      *testing::UnitTest::GetInstance()->current_test_info()->result();
  int failures = 0;
  for (int i = 0; i < result.total_part_count(); ++i) {
    failures += result.GetTestPartResult(i).failed();
  }
  return failures;
}

[[noreturn]] void RunChild(const std::function<void()>& work) {
  // The fork also copies the failures that the test had before, and only further ones may count
  // against the child.
  const int inherited = CountFailures();
  try {
    KIVResetSession();
    work();
  } catch (const std::exception& error) {
    ADD_FAILURE() << "exception in the new process: " << error.what();
  } catch (...) {
    ADD_FAILURE() << "unknown exception in the new process";
  }
  std::fflush(nullptr);
  // Ends the child without exit handlers or a return into the test run, which it would otherwise
  // go on with beside the parent.
  _exit(CountFailures() == inherited ? 0 : 1);
}

}  // namespace

testing::AssertionResult InNewProcess(const std::function<void()>& work) {
  std::fflush(nullptr);  // or both processes would print what is buffered
  const pid_t child = fork();
  if (child < 0) return testing::AssertionFailure() << "no process: " << std::strerror(errno);
  if (child == 0) RunChild(work);

  int status = 0;
  // A signal can interrupt the wait, which is then taken up again.
  while (waitpid(child, &status, 0) < 0) {
    if (errno != EINTR) return testing::AssertionFailure() << "lost: " << std::strerror(errno);
  }
  if (WIFSIGNALED(status)) {
    return testing::AssertionFailure() << "the process ended with " << strsignal(WTERMSIG(status));
  }
  if (WEXITSTATUS(status) != 0) return testing::AssertionFailure() << "see its failures above";
  return testing::AssertionSuccess();
}
