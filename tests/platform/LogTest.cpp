/*
 * Checks that log text reaches stderr unchanged, behind a priority letter and the tag, and that a
 * hook receives the same parts.
 */
#include <gtest/gtest.h>

#include "platform/Log.h"

namespace {

using Qz::Platform::LogPriority;

TEST(PlatformLog, WritesPercentSignsAsTheyStand) {
  testing::internal::CaptureStderr();
  Qz::Platform::log(LogPriority::Error, "Tag", "100%d %s");
  EXPECT_EQ(testing::internal::GetCapturedStderr(), "E/Tag: 100%d %s\n");
}

TEST(PlatformLog, GivesItsLinesToTheHook) {
  std::string seen;
  Qz::Platform::setLogHook(
      [&](LogPriority priority, const std::string& tag, const std::string& text) {
        seen = std::to_string(static_cast<int>(priority)) + tag + text;
      });
  Qz::Platform::log(LogPriority::Warn, "Tag", "text");
  // The hook refers to a local string, so it has to go before the test returns.
  Qz::Platform::setLogHook({});
  EXPECT_EQ(seen, "5Tagtext");
}

}  // namespace
