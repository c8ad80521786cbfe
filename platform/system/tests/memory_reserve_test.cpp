/*
 * Checks the reserve that a new-handler gives back when memory runs out. The tests call the
 * installed handler directly, as operator new would, and count how often it returns before it
 * throws. The handler is global to the process, so the fixture removes it after each test.
 */
#include <gtest/gtest.h>

#include <fstream>
#include <new>
#include <thread>

#include "platform/system/KIVMemoryReserve.h"

namespace {

/// How often memory is found, when operator new asks for it.
int CountFinds() {
  int count = 0;
  try {
    // A handler must be installed, as a null one would be called here. Each normal return means
    // that operator new would try again.
    for (;; ++count) std::get_new_handler()();
  } catch (const std::bad_alloc&) {
  }
  return count;
}

/// The size of all that is mapped, also if it was never touched.
std::size_t Megabytes() {
  std::size_t pages = 0;
  std::ifstream("/proc/self/statm") >> pages;
  // The first number in statm counts pages; with pages of 4 KiB, 256 of them make one megabyte.
  return pages / 256;
}

int cachesOfProgram = 0;

// Acts as a program's own handler that can free something a few times and then gives up.
void DropCache() {
  if (cachesOfProgram == 0) throw std::bad_alloc();
  --cachesOfProgram;
}

void GiveUp() {
  std::set_new_handler(nullptr);
  throw std::bad_alloc();
}

struct MemoryReserve : testing::Test {
  ~MemoryReserve() override { std::set_new_handler(nullptr); }
};

TEST_F(MemoryReserve, IsForOneThreadAndWholeAgainWhenThereIsMemory) {
  const std::size_t before = Megabytes();
  {
    const KIVMemoryReserve reserve;
    EXPECT_TRUE(reserve.IsWhole());
    int elsewhere = -1;
    // Another thread must find nothing, and its attempt must leave both finds for this one.
    std::thread([&] { elsewhere = CountFinds(); }).join();
    EXPECT_EQ(elsewhere, 0);
    for (const std::size_t changes : {0, 1'000'000}) {
      EXPECT_EQ(CountFinds(), 2);
      // Refills the reserve: each round uses up both finds, and the next count is 2 again.
      KIVMemoryReserve::Require(changes);
    }
    EXPECT_EQ(CountFinds(), 2);
    EXPECT_FALSE(KIVMemoryReserve::HasRefused());
    KIVMemoryReserve::Require(1'000'000);
    EXPECT_GT(Megabytes(), before + 400);
  }
  EXPECT_LT(Megabytes(), before + 300);
  EXPECT_FALSE(std::get_new_handler());
}

TEST_F(MemoryReserve, LeavesTheProgramItsHandlerAndAsksThatFirst) {
  const struct {
    std::new_handler before, after;
    // DropCache succeeds three times before the reserve adds its two. GiveUp removes itself at
    // once, so only the two remain and no handler is left afterwards.
    int finds;
  } cases[] = {{DropCache, DropCache, 3 + 2}, {GiveUp, nullptr, 2}};
  for (const auto& c : cases) {
    std::set_new_handler(c.before);
    cachesOfProgram = 3;
    {
      const KIVMemoryReserve reserve;
      EXPECT_EQ(CountFinds(), c.finds);
    }
    EXPECT_EQ(std::get_new_handler(), c.after);
  }
  {
    const KIVMemoryReserve reserve;
    // A handler set during the reserve's life must survive its end, not be replaced by the earlier
    // one.
    std::set_new_handler(DropCache);
  }
  EXPECT_EQ(std::get_new_handler(), DropCache);
}

TEST_F(MemoryReserve, StaysWhenTheHandlerTakesItselfAwayOnAnotherThread) {
  std::set_new_handler([] { std::set_new_handler(nullptr); });
  const KIVMemoryReserve reserve;
  // Runs the installed handler on a new thread, where an exception would end the program. The
  // program's handler sets null there, yet the reserve must remain installed.
  std::thread(std::get_new_handler()).join();
  ASSERT_TRUE(std::get_new_handler());
  EXPECT_EQ(CountFinds(), 2);
}

}  // namespace
