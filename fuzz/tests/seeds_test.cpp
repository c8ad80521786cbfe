/*
 * Feeds the registered readers, one test for each, with their own seeds, which must be accepted
 * without a failed command. Then come a seed cut in half and, where the reader has a mutator, a
 * changed one; these may be rejected but have to be survived. Each test works in a temporary
 * folder of its own.
 */
#include <gmock/gmock.h>

#include "fuzz/Reader.h"
#include "fuzz/Sample.h"
#include "platform/testing/TemporaryFolder.h"

namespace {

std::vector<std::string> Names() {
  std::vector<std::string> names;
  for (const auto& [name, reader] : FuzzReader::All()) names.push_back(name);
  return names;
}

class Reader : public testing::TestWithParam<std::string> {
  const TemporaryFolder m_folder;
  const ScopedWorkingFolder m_working{m_folder.Path()};
};

TEST_P(Reader, AcceptsItsSeedsAndSurvivesThemDamaged) {
  const FuzzReader& reader = FuzzReader::All().at(GetParam());
  const std::vector<std::string> seeds = reader.Seeds();
  ASSERT_FALSE(seeds.empty());
  const int failedBefore = FailedCommands();
  for (const std::string& seed : seeds) EXPECT_TRUE(reader.Feed(seed)) << seed.substr(0, 200);
  EXPECT_EQ(FailedCommands(), failedBefore);

  std::string damaged = seeds.front();
  reader.Feed(damaged.substr(0, damaged.size() / 2));
  if (!reader.mutate) return;
  EXPECT_TRUE(reader.mutate(damaged, 1, [](std::string& bytes) { bytes += 'x'; }));
  reader.Feed(damaged);
}

// The reader's name becomes part of the test's name, so it may hold only what GoogleTest allows
// there: letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Fuzz, Reader, testing::ValuesIn(Names()),
                         [](const auto& test) { return test.param; });

}  // namespace
