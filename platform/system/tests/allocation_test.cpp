// Counts allocations by replacing operator new, which the address sanitizer needs for itself.
#if defined(__SANITIZE_ADDRESS__)
#define UNDER_ADDRESS_SANITIZER 1
#elif defined(__has_feature)
// Clang tells through __has_feature instead of a predefined macro. With neither test the name
// stays undefined, #if reads it as 0, and the tests are built.
#define UNDER_ADDRESS_SANITIZER __has_feature(address_sanitizer)
#endif

#if !UNDER_ADDRESS_SANITIZER

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <random>

#include "platform/system/KIVCallbacks.h"
#include "platform/system/KIVObject.h"

namespace {

// Counts calls of the operator new at the end. It isn't atomic, so a reading means something only
// while no other thread allocates.
long g_allocations = 0;

KIV_INTERFACE(IWalked, "")
class IWalked : public virtual KIVBaseUnknown {};

class Walked final : public IWalked {
  KIV_CLASS(Walked)
};
KIV_DEFINE_CLASS(Walked, KIVBaseUnknown, KIVCodeExtension, "OfTheWalk")
KIV_TIE(IWalked, Walked)

TEST(Allocation, NoneInAWalkAfterItsFirstStep) {
  const KIVUnicodeString name("Hexagon nut");
  // Puts the usual work on one component into a single result: copying a handle, queries, a
  // dispatch that nobody hears, and a shared text. `name` is made outside, so that a visit merely
  // copies it.
  const auto visit = [&](const KIVBaseUnknown_var& component) {
    const IWalked_var walked(component), copy = walked;
    IWalked_var byIdentifier;
    DispatchCallbacks(copy, "Unheard");
    return component->QueryInterface(IID_IWalked, byIdentifier.OutVoid()) == S_OK &&
           copy->Answers("IWalked") && copy->IsAKindOf("OfTheWalk") &&
           !KIVICreateInstance_var(copy) && KIVUnicodeString(name) == "Hexagon nut";
  };
  const KIVBaseUnknown_var first = KIVNew<KIVObject>("OfTheWalk");
  const KIVBaseUnknown_var second = KIVNew<KIVObject>("OfTheWalk");
  // Runs before the counters are read, so that what is set up on first use stays out of the count.
  ASSERT_TRUE(visit(first));

  const long before = g_allocations;
  const std::size_t blocks = KIVSlabs::BlocksTaken();
  ASSERT_TRUE(visit(second));
  EXPECT_EQ(g_allocations, before);
  EXPECT_EQ(KIVSlabs::BlocksTaken(), blocks) << "the code extensions of the first step serve again";
}

TEST(Slabs, BlocksNeverOverlapAndEmptySlabsGoBack) {
  struct Taken {
    char* block;
    std::size_t bytes;
    char mark;
  };
  std::vector<Taken> taken;
  taken.reserve(60'000);
  const std::size_t atStart = KIVSlabs::BytesInUse();
  std::mt19937 random(1);
  // Moves a random block to the end, where pop_back can take it, and checks that its bytes still
  // hold its mark: a later block that overlapped it would have overwritten them.
  const auto giveOneBack = [&] {
    std::swap(taken[random() % taken.size()], taken.back());
    const auto [block, bytes, mark] = taken.back();
    EXPECT_EQ(std::size_t(std::count(block, block + bytes, mark)), bytes);
    KIVSlabs::Give(block, bytes);
    taken.pop_back();
  };
  constexpr std::size_t kSizes[] = {1, 24, 41, 512, 513};
  constexpr std::size_t kRareSizes[] = {0, 20'480, 20'481, 65'536, 65'537, 1 << 21, (1 << 21) + 1};
  // Each round takes a block and about one in three gives one back, so it needs some 90,000 rounds
  // to hold 60,000 blocks.
  while (taken.size() < taken.capacity()) {
    const std::size_t bytes = random() % 500 == 0 ? kRareSizes[random() % std::size(kRareSizes)]
                                                  : kSizes[random() % std::size(kSizes)];
    taken.push_back({static_cast<char*>(KIVSlabs::Take(bytes)), bytes, char(random())});
    std::fill_n(taken.back().block, bytes, taken.back().mark);
    if (random() % 3 == 0) giveOneBack();
  }
  EXPECT_GT(KIVSlabs::BytesInUse(), atStart + 5'000'000);
  while (!taken.empty()) giveOneBack();
  EXPECT_LT(KIVSlabs::BytesInUse(), atStart + 500'000);
}

}  // namespace

void* operator new(std::size_t size) {
  ++g_allocations;
  // malloc(0) may return null, which would pass for exhausted memory here, so a request for no
  // bytes asks for one.
  if (void* const memory = std::malloc(size ? size : 1)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

#endif
