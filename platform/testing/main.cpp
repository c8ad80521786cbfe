#include <gmock/gmock.h>

#include <clocale>
#include <cstdio>
#include <cstdlib>

#include "platform/system/KIVSessionState.h"

namespace {

/// Every test starts as a program does: no document, no singleton, no switch read yet.
class SessionReset final : public testing::EmptyTestEventListener {
  void OnTestEnd(const testing::TestInfo&) override { KIVResetSession(); }
};

}  // namespace

int main(int argc, char** argv) {
  testing::InitGoogleMock(&argc, argv);
  // Runs the tests in another language: programs with windows switch to that of their user.
  const char* const locale = std::getenv("KIV_TEST_LOCALE");
  if (locale && !std::setlocale(LC_ALL, locale)) return std::puts("there is no such locale"), 1;
  testing::UnitTest::GetInstance()->listeners().Append(new SessionReset);
  return RUN_ALL_TESTS();
}
