/*
 * Checks the value types: strings, lists, hash tables, byte sequences and identifiers. Tables of
 * cases drive the string tests, while the hash tables are compared with a `std::unordered_map`
 * through a long run of random operations. Strings count their units from 0, lists count their
 * entries from 1. Many checks are about input at or past a limit: some calls clamp it, some answer
 * with a failure code, some throw, and the value must then be as it was.
 */
#include <gmock/gmock.h>

#include <climits>
#include <random>
#include <set>

#include "platform/system/KIVHashTable.h"
#include "platform/system/KIVSequence.h"
#include "platform/system/KIVUuid.h"

using testing::ElementsAre;

namespace {

using Text = KIVUnicodeString;

TEST(Text, ReadsUtf8AndReplacesWhatIsIllFormed) {
  // Each ill-formed case fixes how many U+FFFD come out. A sequence that starts well but is cut
  // short gives one for all its bytes, such as E2 82. Bytes that can't belong to a legal sequence
  // give one each, so the five bytes of the overlong slash give five.
  const struct {
    const char *what, *bytes;
    std::u16string_view units;
  } cases[] = {
      {"one to four bytes", "aé€\U0001F600", u"aé€\U0001F600"},
      {"null", nullptr, u""},
      {"a stray continuation", "a\x80z", u"a\uFFFDz"},
      {"cut short at the end", "a\xE2\x82", u"a\uFFFD"},
      {"cut short by a letter", "\xF0\x9F\x98z", u"\uFFFDz"},
      {"an overlong slash", "\xC0\xAF\xE0\x80\xAF", u"\uFFFD\uFFFD\uFFFD\uFFFD\uFFFD"},
      {"a surrogate", "\xED\xA0\x80", u"\uFFFD\uFFFD\uFFFD"},
      {"beyond Unicode", "\xF4\x90\xFF", u"\uFFFD\uFFFD\uFFFD"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const Text text(c.bytes);
    EXPECT_TRUE(text.View() == c.units);
    // Comparing with raw bytes must follow the same decoding, for ill-formed bytes and null too.
    EXPECT_TRUE(text == c.bytes);
    EXPECT_EQ(Text(text.ConvertToChar()), text);
  }
  // The character takes two UTF-16 units. Cutting after the first leaves half a pair, which has no
  // UTF-8 form and is written as U+FFFD.
  EXPECT_STREQ(Text("\U0001F600").SubString(0, 1).ConvertToChar(), "\uFFFD");
  EXPECT_FALSE(Text("ab") == "a" || Text("a") == "ab");
}

TEST(Text, ChangesLeaveCopiesAloneAndNothingStale) {
  // Positions outside the text are clamped: `Insert(99, ...)` appends, and `Erase(-2, 3)` covers
  // -2 to 0, so only the unit at 0 goes. `Erase(5, INT_MAX)` must not overflow when it adds the
  // two. Passing `t` to its own change checks that the source is not altered while it is read.
  const struct {
    void (*change)(Text&);
    const char* result;
  } cases[] = {
      {[](Text& t) { t += "!"; }, "Écrou-ou!"},
      {[](Text& t) { t += t; }, "Écrou-ouÉcrou-ou"},
      {[](Text& t) { t.Insert(1, t); }, "ÉÉcrou-oucrou-ou"},
      {[](Text& t) { t.Insert(99, "s"); }, "Écrou-ous"},
      {[](Text& t) { t.Erase(5, INT_MAX); }, "Écrou"},
      {[](Text& t) { t.Erase(-2, 3); }, "crou-ou"},
      {[](Text& t) { t.Erase(99, 1); }, "Écrou-ou"},
      {[](Text& t) { t = t.SubString(6, 99); }, "ou"},
      {[](Text& t) { t = t.SubString(2, -1); }, ""},
      {[](Text& t) { EXPECT_EQ(t.ReplaceSubString("ou", "an"), 1); }, "Écran-ou"},
      {[](Text& t) { EXPECT_EQ(t.ReplaceAll("o", "oo"), 2); }, "Écroou-oou"},
      {[](Text& t) { EXPECT_EQ(t.ReplaceAll("", "x"), 0); }, "Écrou-ou"},
      {[](Text& t) { t.ToLower(); }, "écrou-ou"},
      {[](Text& t) { t.ToUpper(); }, "ÉCROU-OU"},
      {[](Text& t) { t.ReSize(2, u'.'); }, "Éc"},
      {[](Text& t) { t.ReSize(10, u'.'); }, "Écrou-ou.."},
  };
  for (const auto& c : cases) {
    // Each change runs once on a text with a copy made from it and once on a text built apart,
    // because a change must not reach the copy.
    for (const bool isShared : {false, true}) {
      Text text("Écrou-ou");
      const Text copy = isShared ? text : Text("Écrou-ou");
      // Asking for the hash and the char text before the change means that an answer remembered
      // from here would show up as stale below.
      ASSERT_EQ(text.Hash(), copy.Hash());
      ASSERT_STREQ(text.ConvertToChar(), "Écrou-ou");
      c.change(text);
      EXPECT_STREQ(text.ConvertToChar(), c.result);
      EXPECT_EQ(text.Hash(), Text(c.result).Hash()) << c.result;
      EXPECT_EQ(copy, "Écrou-ou");
    }
  }
}

TEST(Text, SearchesComparesAndIsCutIntoTokens) {
  const Text text("a.b..c");
  EXPECT_EQ(text.SearchSubString("."), 1);
  EXPECT_EQ(text.SearchSubString(".", 2), 3);
  // Backward, the start is counted from the end: 0 covers the whole text and finds 4, while 5
  // leaves only the "a".
  EXPECT_EQ(text.SearchSubString(".", 0, Text::SearchBackward), 4);
  EXPECT_EQ(text.SearchSubString(".", 5, Text::SearchBackward), -1);
  EXPECT_EQ(text.SearchSubString("c", 99), -1);
  // 2 means equal, 1 equal except for case, 0 different.
  EXPECT_EQ(Text("Écrou").Compare("Écrou"), 2);
  EXPECT_EQ(Text("Écrou").Compare("éCROU"), 1);
  EXPECT_EQ(Text("Écrou").Compare("Écrous"), 0);

  std::vector<Text> tokens;
  // Each character of ";." is a separator by itself, so the two adjacent dots enclose an empty
  // token.
  for (KIVToken token(text); !token.IsAtEnd();) tokens.push_back(token.GetNextToken(";."));
  EXPECT_THAT(tokens, ElementsAre("a", "b", "", "c"));
}

TEST(Text, WritesAndReadsNumbers) {
  Text text;
  EXPECT_EQ(text.BuildFromNum(-7, "%04ld%%"), 1);
  EXPECT_EQ(text, "-007%");
  EXPECT_EQ(text.BuildFromNum(1.5, "%#6.10G"), 1);
  // A format must have exactly one conversion that fits the number. "%s" and "%n" would take the
  // integer for an address, "%d%d" and "%*d" would read arguments that were not passed.
  for (const char* unfit : {"%s", "%n", "%d%d", "%*d", "%f", "%", "plain"}) {
    EXPECT_EQ(text.BuildFromNum(1, unfit), 0) << unfit;
  }
  EXPECT_EQ(text, "1.500000000");

  // No convertible case has this value, so finding it afterwards proves that a failed conversion
  // wrote nothing.
  constexpr int kUnchanged = 99;
  const std::pair<const char*, int> cases[] = {
      {"25mm", 25},       {" -010", -10},   {"2147483647", INT_MAX},
      {"mm", kUnchanged}, {"", kUnchanged}, {"2147483648", kUnchanged}};
  for (const auto& [digits, expected] : cases) {
    int value = kUnchanged;
    EXPECT_EQ(Text(digits).ConvertToNum(&value), expected != kUnchanged) << digits;
    EXPECT_EQ(value, expected);
  }
}

TEST(List, CountsFromOneAndRefusesOtherPositions) {
  KIVRawCollint list{1, 2, 3};
  // Appending the list to itself gives 1 2 3 1 2 3. Position 7 is then one past the end, where
  // inserting is still allowed. The moves give 4 1 2 3 1 2 3 and then 4 2 1 3 1 2 3.
  list.Append(list);
  list.Insert(7, 4);
  list.Move(7, 1);
  list.Move(2, 3);
  EXPECT_THAT(list, ElementsAre(4, 2, 1, 3, 1, 2, 3));
  EXPECT_EQ(list.Locate(2, 3), 6);
  EXPECT_EQ(list.RemoveValue(3), 4);
  EXPECT_EQ(list.RemoveValue(9), 0);
  // Only six entries are left, so this removes nothing, unlike the calls below, which throw for a
  // wrong position.
  list.RemovePosition(7);
  list.RemoveDuplicates();
  EXPECT_THAT(list, ElementsAre(4, 2, 1, 3));
  // The result goes into one of the inputs, and keeps the order of the first list.
  KIVRawCollint::Intersection(list, {3, 9, 4}, list);
  EXPECT_THAT(list, ElementsAre(4, 3));

  for (const int outside : {0, 3, -1, INT_MIN}) EXPECT_THROW(list[outside], KIVAssertionFailed);
  // With two entries, 3 would append. 4 would leave a gap.
  EXPECT_THROW(list.Insert(4, 0), KIVAssertionFailed);
  EXPECT_THROW(list.Move(1, 3), KIVAssertionFailed);
  EXPECT_THAT(list, ElementsAre(4, 3));
}

TEST(HashTables, BehaveLikeASetWhateverTheHash) {
  std::vector<int> values(200);
  // Every number occurs at two addresses, such as `values[5]` and `values[105]`, so the checks can
  // tell which of two equal entries is held.
  for (std::size_t i = 0; i < values.size(); ++i) values[i] = int(i % 100);
  // Only seven different hashes for a hundred numbers force many collisions, also around removed
  // entries.
  KIVHashTable<int> table([](int* v) { return unsigned(*v % 7); },
                          [](int* a, int* b) { return *a - *b; });
  KIVHashDico<int> dico;
  std::unordered_map<int, int*> model;

  std::mt19937 random(1);
  for (int step = 0; step < 5000; ++step) {
    int* const value = &values[random() % values.size()];
    const Text key = std::to_string(*value);
    int* const held = model.contains(*value) ? model[*value] : nullptr;
    ASSERT_EQ(table.Locate(value), held);
    ASSERT_EQ(dico.Locate(key), held);
    if (random() % 2) {
      ASSERT_EQ(table.Insert(value), !held);
      ASSERT_EQ(dico.Insert(key, value), !held);
      // Like both tables, `emplace` keeps the pointer already held when an equal key comes again.
      model.emplace(*value, value);
    } else {
      ASSERT_EQ(table.Remove(value), held);
      ASSERT_EQ(dico.Remove(key), held);
      model.erase(*value);
    }
  }
  ASSERT_EQ(table.Size(), std::ssize(model));
  for (int index = 0; index < table.Size(); ++index) {
    Text key;
    EXPECT_EQ(dico.Get(index, key), table.Get(index));
    EXPECT_EQ(key, std::to_string(*table.Get(index)));
  }
  EXPECT_EQ(table.Get(table.Size()), nullptr);
}

TEST(Sequence, GrowsWhenWrittenAndNotWhenRead) {
  _SEQUENCE_octet bytes = KIVBytesOf("é");
  // "é" has two bytes, so writing at 2 adds a third. Reading through the const operator at 3 must
  // throw instead of growing.
  bytes[2] = '!';
  EXPECT_EQ(SequenceToUnicode(bytes), "é!");
  EXPECT_THROW(std::as_const(bytes)[3], KIVAssertionFailed);
}

TEST(Uuid, IsUniqueAndSurvivesItsText) {
  const KIVUuid one, other;
  // Eight different members mean that mixing with 0 still changes the value, and that mixing two
  // identifiers depends on their order.
  const std::set<KIVUuid> all{one,
                              other,
                              one.MixedWith(0),
                              one.MixedWith(1),
                              other.MixedWith(1),
                              one.MixedWith(other),
                              other.MixedWith(one),
                              KIVUuid::Nil()};
  EXPECT_EQ(all.size(), 8u);

  char text[KIVUuid::kTextLength + 1];
  one.UUID_to_chaine(text);
  EXPECT_THAT(text, testing::MatchesRegex("[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}"));
  KIVUuid read;
  ASSERT_EQ(KIVUuid::FromString(text, read), S_OK);
  for (const char* bad :
       {"", "00000000-0000-0000-0000-00000000000g", "00000000+0000-0000-0000-000000000000"}) {
    EXPECT_EQ(KIVUuid::FromString(bad, read), E_INVALIDARG);
  }
  // Holds only if the failed readings above left `read` alone.
  EXPECT_EQ(read, one);
}

TEST(Uuid, DerivedOnesNeverChangeBecauseFilesHoldThem) {
  // The fixed text pins the mixing itself. The test above would accept any mixing that keeps its
  // results apart.
  EXPECT_EQ(KIVUuid::Nil().MixedWith(1).ToString(), "b18a02f4-6d8d-86c3-bcc0-3ed5add72848");
}

}  // namespace
