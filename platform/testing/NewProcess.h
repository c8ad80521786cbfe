#pragma once

#include <gtest/gtest.h>

#include <functional>

/// Runs `work` in a child process with a fresh session, and waits for it: whatever it finds comes
/// from files. Fails when an expectation in it fails, it throws or it crashes.
///
///     EXPECT_TRUE(InNewProcess([&] { ... }));
///
/// The child ends without closing its session, as after a crash. Nothing that it writes to
/// variables comes back.
testing::AssertionResult InNewProcess(const std::function<void()>& work);
