/*
 * Checks how a condition passes values to a waiting thread. A value is kept if nobody waits yet
 * and is handed out once, except for the stop, which stays and is not replaced by a later run.
 */
#include <gtest/gtest.h>

#include "positioning/engine/Threads.h"

namespace {

using namespace CPNL;

constexpr unsigned longTime = 60000;

TEST(Condition, PassesOnWhatWasSetUntilItIsStop) {
  NeCondition condition;
  EXPECT_EQ(condition.ConditionTimedwait(1), NeCondition::timeout);

  condition.SetCondition(NeCondition::CONDITION_RUN);
  EXPECT_EQ(condition.ConditionTimedwait(longTime), NeCondition::CONDITION_RUN)
      << "set before the wait";
  EXPECT_EQ(condition.ConditionTimedwait(1), NeCondition::timeout) << "each once";

  condition.SetCondition(NeCondition::CONDITION_STOP);
  condition.SetCondition(NeCondition::CONDITION_RUN);
  EXPECT_EQ(condition.ConditionTimedwait(longTime), NeCondition::CONDITION_STOP);
  EXPECT_EQ(condition.ConditionTimedwait(longTime), NeCondition::CONDITION_STOP);
}

TEST(Condition, WakesAWaitingThread) {
  NeCondition condition;
  int result = NeCondition::timeout;
  // The value may be set before or after this thread begins to wait; both must work.
  NeThread thread([&] { result = condition.ConditionTimedwait(longTime); });
  ASSERT_TRUE(thread.IsStarted());
  condition.SetCondition(NeCondition::CONDITION_STOP);
  // The thread has to end before its plain int is read below. A second wait finds nothing left to
  // wait for.
  EXPECT_TRUE(thread.TerminatedWait());
  EXPECT_FALSE(thread.TerminatedWait());
  EXPECT_EQ(result, NeCondition::CONDITION_STOP);
}

}  // namespace
