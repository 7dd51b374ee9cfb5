/*
 * Checks the counted set-up of modules, the levels that topics share by name, and the log record
 * that gathers its parts and goes out in one piece when it is destroyed. Topics live in a
 * process-wide list, so the tests see those made by static objects too.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "foundation/log/Log.h"
#include "foundation/log/Topic.h"
#include "platform/Log.h"

namespace {

using namespace Qz::Foundation;

std::string calls;
void first(bool setUp) { calls += setUp ? "1+" : "1-"; }
void second(bool setUp) { calls += setUp ? "2+" : "2-"; }

TEST(Init, SetsAModuleUpOnceAndDownWithTheLast) {
  calls.clear();
  {
    const Init one(first);
    const Init two(first);
    { const Init other(second); }
    const Init three(first);
    // Uses are counted per function: the second module comes and goes while the first stays up.
    EXPECT_EQ(calls, "1+2+2-");
  }
  EXPECT_EQ(calls, "1+2+2-1-");
  { const Init again(first); }
  // Once the count is back at zero, a new use sets the module up again.
  EXPECT_EQ(calls, "1+2+2-1-1+1-");
}

const Topic staticTopic("b");  // made before main

TEST(Topic, SharesItsLevelAmongHandlesOfOneName) {
  const Topic topic("a");
  EXPECT_TRUE(topic.IsEnabled(LogLevel_Warning));
  EXPECT_FALSE(topic.IsEnabled(LogLevel_Info));
  std::vector<std::string> names;
  for (const Topic& each : Topic::GetTopics()) names.push_back(each.GetName());
  // The list is sorted by name and must hold no other topic at this point.
  EXPECT_THAT(names, testing::ElementsAre("a", "b", "default"));
  EXPECT_EQ(&Topic::GetIter(nullptr), &Topic::GetIter("default"));

  Topic::SetAllLevels(LogLevel_Disabled);
  // The last topic is made after the call, so the level also applies to topics still to come.
  EXPECT_TRUE(topic.IsDisabled() && staticTopic.IsDisabled() && Topic("later").IsDisabled());
  EXPECT_TRUE(Topic::defaultTopic->IsDisabled());
}

TEST(Log, WritesOneLineWhenTheRecordEnds) {
  std::string seen;
  Qz::Platform::setLogHook(
      [&](Qz::Platform::LogPriority priority, const std::string& tag, const std::string& text) {
        seen += std::to_string(static_cast<int>(priority)) + tag + ":" + text;
      });
  {
    Log record;
    record << LogLevel_Info << "(" << staticTopic.GetName() << "): %s " << 10 << ' ';
    // hex stays in force as with standard streams, so 255 becomes ff.
    record << hex << 255 << ' ' << static_cast<LogLevel>(7);
    EXPECT_EQ(seen, "");
  }
  Qz::Platform::setLogHook({});
  EXPECT_EQ(seen, "5Quilfex GLEngine:LogLevel_Info(b): %s 10 ff Unknown Log Level\n");
}

}  // namespace
