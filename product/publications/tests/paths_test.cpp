/*
 * Checks the functions that write, split, measure and follow the text paths by which one product
 * names a publication of another. The elements are separated by "!", ".." goes up one level, and
 * an element may carry a prefix such as "Components:". The first three tests work on bare strings
 * in tables, while the last two build assemblies, since there the path has to fit the components
 * that exist.
 */
#include <gmock/gmock.h>

#include <filesystem>

#include "platform/system/KIVFiles.h"
#include "product/interfaces/KIVIPrdObjectPublisher.h"
#include "product/model/PrdLists.h"
#include "product/publications/PrdPublicationPaths.h"
#include "product/testing/TestAssembly.h"

namespace {

// Puts a blank behind each name, so Line alone reads "Line ". The pointer comes by value and the
// caller's variable keeps its old address, so a later check for null shows that the tested
// function has reset it.
std::string NamesOf(KIVListValKIVBaseUnknown_var* products) {
  std::string names;
  for (const KIVBaseUnknown_var& product : TakeList(products)) names += NameOf(product) + " ";
  return names;
}

TEST(PublicationPaths, ARewriteChangesOneElement) {
  const struct {
    const char* path;
    int position, keepFirst;
    const char* expected;
  } cases[] = {
      {"A!B!Pub", 2, 0, "A!New!Pub"},
      {"..!..!A!Pub", 1, 0, "..!..!New!Pub"},
      {"A!..!B!Pub", 0, 0, "..!A!B!Pub"},
      {"..!A!B!Pub", 3, 0, "..!"},
      {"", 1, 0, ""},
      {"!!!", -4, 1, ""},
      {"X:P!Components:A!Components:B!", 2, 1, "X:P!Components:A!Components:New!"},
      {"X:P!Components:A!B!Publication:C!", 2, 1, "X:P!Components:A!New!Publication:C!"},
  };
  KIVUnicodeString name = "New";
  for (const auto& c : cases) {
    KIVUnicodeString path = c.path, result = "stale";
    // The position counts from 1 behind the leading ".." steps, and keepFirst leaves the first
    // element out of the count: position 2 of "X:P!Components:A!Components:B!" is B, whose prefix
    // stays. The "stale" result shows that an empty answer is written too.
    FromOldPathToNewPath(path, name, result, c.position, c.keepFirst);
    EXPECT_EQ(result, c.expected) << c.path;
  }

  KIVUnicodeString path = "..!A!Old", result;
  ChangePubNameInOldPath(path, name, result, 0);
  EXPECT_EQ(result, "..!A!New");
  path = "X:P!Components:A!Publication:Old!";
  ChangePubNameInOldPath(path, name, result, 1);
  EXPECT_EQ(result, "X:P!Components:A!Publication:New!");
  // Counts products instead of going to the end, so position 1 is A and the publication Old stays.
  FromOldPathToNewPathProduct(path, name, result, 1);
  EXPECT_EQ(result, "X:P!Components:New!Publication:Old!");
}

TEST(PublicationPaths, SplitIntoTheNameAndTheStepsBeforeIt) {
  const struct {
    const char *path, *last;
    std::vector<KIVUnicodeString> steps;
  } cases[] = {
      {"", "", {}},
      {"Pub", "Pub", {}},
      {"..!..!A!Pub", "Pub", {"..", "..", "A"}},
      {"Components:A!Publication:P!", "Publication:P", {"Components:A"}},
      {"A!B!!Pub", "B", {"A"}},  // an empty element ends the path
  };
  for (const auto& c : cases) {
    KIVUnicodeString path = c.path, last;
    KIVListValKIVUnicodeString* steps = nullptr;
    // A "!" at the end adds no empty element, so "Publication:P!" is still the last one.
    EXPECT_EQ(FromStringPathToStrings(path, last, steps), S_OK);
    EXPECT_EQ(last, c.last) << c.path;
    EXPECT_THAT(TakeList(steps), testing::ElementsAreArray(c.steps)) << c.path;
  }
}

TEST(PublicationPaths, TellKindAndDepthOfAPathOfSteps) {
  const struct {
    const char* path;
    PRDLinkType type;
    int depth;
  } cases[] = {
      {"", PRDLinkNone, 0},
      {"..!..!", PRDLinkNone, 0},
      {"CtorToProd:Product!Publication:Components!", PRDLinkPublication, 0},
      {"CtorToProd:Product!Components:A!B!C!Publication:P!", PRDLinkPublication, 3},
      {"CtorToProd:Product!Components:A!Components:B!ProdToRep:R!Geometry:F!", PRDLinkGeometry, 2},
      {"CtorToProd:Product!Components:A!VirtualCtor:Publication:P!", PRDLinkVirtualConnector, 1},
      {"CtorToProd:Product!", PRDLinkProduct, 0},
  };
  for (const auto& c : cases) {
    KIVUnicodeString path = c.path;
    PRDLinkType type{};
    IdentifyTechnoPath(path, type);
    EXPECT_EQ(type, c.type) << c.path;
    // Steps up do not count, and a component counts with or without its prefix:
    // "Components:A!B!C!" has depth 3.
    EXPECT_EQ(FromPathToDepth(path), c.depth) << c.path;
  }
}

TEST(PublicationPaths, WhatIsWrittenBetweenTwoProductsIsReadBack) {
  const TestAssembly line("Line");
  KIVIProduct_var root = line.Root(), bolt = line.Add(line.Add(root, "Pump"), "Bolt");
  const KIVIPrdObjectPublisher_var seal = line.Add(line.Add(root, "Valve"), "Seal");

  KIVListValKIVBaseUnknown_var* products = nullptr;
  KIVUnicodeString path, name;
  EXPECT_EQ(FromElementsToPath(root, seal, products, path), E_FAIL);
  EXPECT_EQ(products, nullptr);
  Must(FromElementsToPath(bolt, seal, products, path));
  EXPECT_EQ(path, "..!..!Valve.1!Seal.1!");
  EXPECT_EQ(NamesOf(products), "Bolt.1 Pump.1 Line Valve.1 Seal.1 ");

  int depth = 0;
  path += "Lip";
  Must(FromStringPathToPublicName(bolt, path, name, products, depth));
  EXPECT_EQ(NamesOf(products), "Bolt.1 Pump.1 Line Valve.1 Seal.1 ");
  EXPECT_EQ(name, "Lip");
  EXPECT_EQ(depth, 2);

  path = "..!..!..!Lip";
  // The third step up would leave Line, the root. The call fails but still hands out the products
  // it passed, so the list has to be taken here as well.
  EXPECT_EQ(FromStringPathToPublicName(bolt, path, name, products, depth), E_FAIL);
  EXPECT_EQ(NamesOf(products), "Bolt.1 Pump.1 Line ");

  path = "Valve.1!Gone.1!Lip";
  // Unlike the failure above, a missing component gives no list at all.
  EXPECT_EQ(FromNameToPath(root, path, products, name, depth), 0);
  EXPECT_EQ(products, nullptr);
  path = "Lip!";
  EXPECT_EQ(FromNameToPath(root, path, products, name, depth), 1);
  EXPECT_EQ(NamesOf(products), "Line ");
  EXPECT_EQ(name, "Lip!");
}

TEST(PublicationPaths, KeepANameWithItsNumberWhereTheAssemblyIsMissing) {
  const TemporaryFolder folder;
  const TestAssembly line("Line"), pump("Pump");
  line.Add(line.Root(), pump);
  line.Save(folder);
  // Without the file of the pump, nothing below Pump.1 can be looked up, so the path has to come
  // back unchanged, including the mark and the number behind Bolt.1.
  std::filesystem::remove(KIVToPath(pump.Path()));
  CloseAllDocuments();
  TestAssembly::Open(line.Path());
  const KIVUnicodeString path = "Pump.1!Bolt.1\u241F2!Head";
  EXPECT_EQ(PrdPathMeantToday(line.Root(), path, /*isStored=*/true), path);
}

}  // namespace
