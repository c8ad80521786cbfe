/*
 * Applies the same random inserts and erases to a List and to a plain vector of pointers, and
 * expects both to agree. Each pattern chooses the positions, and ExpectSame compares the two from
 * time to time. The items live in a deque, since adding at its end leaves the addresses of the
 * others valid.
 */
#include "platform/feature/store/Sequence.h"

#include <gtest/gtest.h>

#include <deque>
#include <random>

namespace {

struct Item {
  std::int64_t place = 0;
};
using List = kiv_feature::Sequence<Item, kiv_feature::ByPlace>;

void ExpectSame(const List& list, const std::vector<Item*>& expected) {
  ASSERT_EQ(list.Size(), int(expected.size()));
  List::Hint hint;
  std::int64_t from = INT64_MIN;
  for (int index = 0; index < list.Size(); ++index) {
    ASSERT_EQ(&list.At(index), expected[index]);
    ASSERT_EQ(list.IndexOf(*expected[index]), index);
    // The search starts one past the previous item's place, so it finds the next item only if
    // places rise strictly along the list.
    ASSERT_EQ(list.From(from, hint), expected[index]);
    from = expected[index]->place + 1;
  }
  EXPECT_EQ(list.From(from, hint), nullptr);
  for (int index = 0; index < list.Size(); index += 97) {
    ASSERT_TRUE(list.HasAny([&](const Item& item) { return &item == expected[index]; }));
  }
  EXPECT_FALSE(list.HasAny([](const Item&) { return false; }));
}

TEST(Sequence, AgreesWithAVectorWhereverItGrowsAndShrinks) {
  std::mt19937 random(1);
  const std::pair<const char*, std::function<int(int)>> patterns[] = {
      {"at the end", [](int size) { return size; }},
      {"at the front", [](int) { return 0; }},
      {"always into the same gap", [](int size) { return std::min(size, 300); }},
      {"before the last", [](int size) { return std::max(size - 1, 0); }},
      {"in the middle", [](int size) { return size / 2; }},
      {"anywhere", [&](int size) { return int(random() % (size + 1)); }},
  };
  for (const auto& [what, choose] : patterns) {
    SCOPED_TRACE(what);
    std::deque<Item> items;
    std::vector<Item*> expected;
    List list;
    for (int round = 0; round < 8000; ++round) {
      // Four rounds in five grow the list in the first half and shrink it in the second, so it
      // reaches about 4000 * (0.8 - 0.2) = 2400 items and then falls back towards none.
      const bool grows = expected.empty() || (random() % 5 > 0) == (round < 4000);
      // An insert may go behind the last item, an erase may not: with 10 items, the pattern gets
      // 10 or 9.
      const int index = choose(list.Size() - !grows);
      if (grows) {
        list.InsertAt(index, items.emplace_back());
        expected.insert(expected.begin() + index, &items.back());
      } else {
        ASSERT_EQ(&list.At(index), expected[index]);
        list.Erase(*expected[index]);
        expected.erase(expected.begin() + index);
      }
      if (round % 500 == 0) ExpectSame(list, expected);
    }
  }
}

}  // namespace
