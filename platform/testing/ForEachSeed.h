#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <string>

#include "platform/system/KIVSessionState.h"

/// Runs the seeds 1 to `briefCount`, each in a session of its own, until one fails. The variable
/// KIV_SEED gives one seed to run alone. KIV_SOAK_SECONDS adds further seeds until that many
/// seconds have passed. Each seed is then printed before it runs, so that a crash can be repeated,
/// too.
inline void ForEachSeed(int briefCount, const std::function<void(unsigned seed)>& run) {
  const char* const seconds = std::getenv("KIV_SOAK_SECONDS");
  const char* const only = std::getenv("KIV_SEED");
  const auto end =
      std::chrono::steady_clock::now() + std::chrono::seconds(seconds ? std::atoi(seconds) : 0);
  int count = 0;
  for (unsigned seed = only ? std::atoi(only) : 1; !testing::Test::HasFailure(); ++seed) {
    const std::string setting = "KIV_SEED=" + std::to_string(seed);
    SCOPED_TRACE(setting);
    if (seconds) std::fprintf(stderr, "%s\n", setting.c_str());
    run(seed);
    KIVResetSession();
    if ((++count >= briefCount || only) && std::chrono::steady_clock::now() >= end) break;
  }
}
