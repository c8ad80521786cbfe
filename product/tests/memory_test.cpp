// The random user's commands while the memory runs out. Each has happened then or has not, as its
// result tells, and the work goes on.

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <cstdlib>
#include <new>

#include "platform/testing/ForEachSeed.h"
#include "product/tests/Checks.h"
#include "product/tests/Steps.h"

namespace {

int allocations = 0;
int failing = 0;  // The number of the allocation that fails, on the thread of the test.
bool staysShort = false;
thread_local bool isCounted = false;

#ifdef KIV_NO_SLABS
constexpr bool canBeLimited = false;  // The address sanitizer maps far more than it uses.
#else
constexpr bool canBeLimited = true;
#endif

/// Lets the process grow by that much more; 0: without limit.
void LimitGrowth(rlim_t megabytes) {
  if (!canBeLimited) return;
  rlim_t pages = 0;
  if (std::FILE* const file = std::fopen("/proc/self/statm", "r")) {
    (void)std::fscanf(file, "%lu", &pages);
    std::fclose(file);
  }
  rlimit limit;
  getrlimit(RLIMIT_AS, &limit);
  limit.rlim_cur = megabytes ? pages * 4096 + (megabytes << 20) : limit.rlim_max;
  setrlimit(RLIMIT_AS, &limit);
}

/// Runs `work` while that allocation fails and, if it `stays` so, the system gives only a megabyte
/// more each time that memory is found.
template <class Work>
auto RunShort(int allocation, bool stays, const Work& work) {
  struct Scope {
    ~Scope() {
      isCounted = false;
      LimitGrowth(0);
    }
  } const scope;
  allocations = 0;
  failing = allocation;
  staysShort = stays;
  isCounted = true;
  return work();
}

/// Gives every command, then saves and opens what has become of it. All of that runs short of
/// memory, each at another allocation, and is done again when it fails.
class ShortUser {
 public:
  /// Without the cache, for what a command loads stays loaded when that is undone.
  explicit ShortUser(unsigned seed)
      : m_shop(seed, /*hasCache=*/false, seed % 2 != 0, seed % 5 == 0), m_random(seed) {}

  void Work() {
    for (const Step& edit : Edits()) {
      if (edit.name == std::string("beside a broken program")) continue;
      m_doing = edit.name;
      try {
        if (Learn(edit)) Repeat(edit);
        if (m_step % 8 == 0) SaveAndReopen();
      } catch (const std::exception& error) {
        ADD_FAILURE() << m_doing << ": " << error.what();
        return;
      }
    }
  }

 private:
  HRESULT Do(const Step& edit) {
    return m_shop.application.Transaction([&] {
      m_shop.SetVersion(m_step);
      edit.run(m_shop);
    });
  }

  /// Finds out what the command does with enough memory, and takes it back. False when it is
  /// refused here.
  bool Learn(const Step& edit) {
    ++m_step;
    m_before = Describe(m_shop);
    m_shop.BeginStep(m_step);
    if (FAILED(RunShort(0, false, [&] { return Do(edit); }))) return false;
    m_count = allocations;
    m_after = Describe(m_shop);
    Must(m_diary->Undo());
    m_shop.TellViewsOfLooks();
    return true;
  }

  void Repeat(const Step& edit) {
    for (const bool stays : {false, true}) {
      Try("", stays, m_before, m_after, [&] { return Do(edit); });
      Try(", undone", stays, m_after, m_before, [&] { return m_diary->Undo(); });
      Try(", redone", stays, m_before, m_after, [&] { return m_diary->Redo(); });
      if (!stays) Must(m_diary->Undo());
    }
  }

  /// What failed is done again, with enough memory.
  void Try(const char* what, bool stays, const std::string& before, const std::string& after,
           const std::function<HRESULT()>& work) {
    m_shop.BeginStep(m_step);  // It chooses the same each time.
    const bool isDone = RunsShort(what, stays, work, "MemoryERR_1");
    m_shop.TellViewsOfLooks();
    RequireEqual(isDone ? after : before, Describe(m_shop), m_when);
    if (isDone) return;
    m_shop.BeginStep(m_step);
    Must(work());
    m_shop.TellViewsOfLooks();
    RequireEqual(after, Describe(m_shop), m_when + ", and repeated");
  }

  void SaveAndReopen() {
    const std::string before = Describe(m_shop);
    const bool stays = m_random() % 2;
    KIVDocument* plant = m_shop.plant.Document();
    const KIVUnicodeString path = plant->StorageName();
    (void)RunsShort(
        ", saved", stays, [&] { return KIVDocumentServices::Save(plant); }, "ERR_2024");
    m_shop.SaveAll();
    for (auto* const window : m_shop.Windows()) window->reset();
    // It stays open while another document uses a part that was designed in it.
    if (SUCCEEDED(plant->IsRemovable())) {
      (void)RunsShort(
          ", closed", stays, [&] { return KIVDocumentServices::Remove(plant); }, "");
    }
    m_shop.CloseAll();
    (void)RunsShort(
        ", opened", stays, [&] { return KIVDocumentServices::Open(path, plant); }, "ERR_2019");
    m_shop.OpenAll();
    m_diary = m_shop.diary.Document();
    RequireEqual(before, Describe(m_shop), m_when + " and the rest");
  }

  /// Whether the work succeeds. If not, it tells this error.
  bool RunsShort(const char* what, bool stays, const std::function<HRESULT()>& work,
                 const std::string& error) {
    const int allocation = 1 + int(m_random() % (1 + m_random() % m_count));  // mostly an early one
    m_when = m_doing + what + " short of memory " + (stays ? "from" : "at") + " allocation " +
             std::to_string(allocation);
    const HRESULT result = RunShort(allocation, stays, work);
    if (FAILED(result)) RequireEqual(error, ErrorKeyOf(result), m_when);
    return SUCCEEDED(result);
  }

  Workshop m_shop;
  KIVDocument* m_diary = m_shop.diary.Document();  ///< Every command writes in it.
  std::mt19937 m_random;
  std::string m_doing, m_when, m_before, m_after;
  int m_step = 0, m_count = 1;
};

TEST(EndOfMemory, WhatRanShortHasHappenedOrHasNotAndWorkGoesOn) {
  ForEachSeed(2, [](unsigned seed) { ShortUser(seed).Work(); });
}

/// As on a queue with a limit. Most of the memory goes to the model, in whole regions.
TEST(EndOfMemory, AStepThatOutgrowsTheMemoryIsTakenBack) {
  if (!canBeLimited) GTEST_SKIP();
  const TemporaryFolder folder;
  TestApplication application;
  const TestAssembly line("Line");
  const KIVIProduct_var bolt = TestAssembly::Add(line.Root(), "Bolt");
  LimitGrowth(3);
  const HRESULT result = application.Transaction([&] {
    for (int i = 0; i < 1'000'000; ++i) TestAssembly::Add(line.Root(), bolt);
  });
  LimitGrowth(0);
  EXPECT_EQ(ErrorKeyOf(result), "MemoryERR_1");
  EXPECT_EQ(line.Dump(), "Line\n  Bolt.1\n");
  application.Do([&] { TestAssembly::Add(line.Root(), "Nut"); });
  line.Reopen(folder);
  EXPECT_EQ(line.Dump(), "Line\n  Bolt.1\n  Nut.1\n");
}

}  // namespace

void* operator new(std::size_t size) {
  bool fails = isCounted && ++allocations == failing;
  for (;; fails = false) {
    void* const memory = fails ? nullptr : std::malloc(size ? size : 1);
    if (memory) return memory;
    const std::new_handler findMemory = std::get_new_handler();
    if (!findMemory) throw std::bad_alloc();
    findMemory();
    if (isCounted && staysShort) LimitGrowth(1);
  }
}
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
  return std::malloc(size ? size : 1);
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }
