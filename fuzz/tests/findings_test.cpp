// Inputs that a reader once did not survive.

#include <gmock/gmock.h>

#include "fuzz/Reader.h"
#include "platform/testing/TemporaryFolder.h"

namespace {

class Finding : public testing::Test {
  // Declared first, since `m_working` needs its path and ends before it.
  const TemporaryFolder m_folder;
  const ScopedWorkingFolder m_working{m_folder.Path()};
};

TEST_F(Finding, HugeNumbersInACatalogOfResourcesCostNeitherTimeNorMemory) {
  const FuzzReader& messages = FuzzReader::All().at("messages");
  // 2147483647 is the largest 32-bit `int`. The choices 0 and 1 are the first two catalogs of the
  // reader, both under resources.
  EXPECT_TRUE(messages.Feed(WithChoice(0, "KIVAsmBom.BOM.PNumLength = 2147483647\n")));
  EXPECT_TRUE(messages.Feed(WithChoice(1, "ExtensionCount = 2147483647\n")));
}

}  // namespace
