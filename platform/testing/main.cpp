#include <gmock/gmock.h>

#include "platform/system/KIVSessionState.h"

namespace {

/// Every test starts as a program does: no document, no singleton, no switch read yet.
class SessionReset final : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override { KIVResetSession(); }
};

}  // namespace

int main(int argc, char** argv) {
  testing::InitGoogleMock(&argc, argv);
  testing::UnitTest::GetInstance()->listeners().Append(new SessionReset);
  return RUN_ALL_TESTS();
}
