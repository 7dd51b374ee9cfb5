/*
 * Checks that the timer calls back in order of due time and not too early, and that cancelled or
 * dropped entries are released. Callbacks run on another thread, so the tests wait for a promise
 * before they read results.
 */
#include <gtest/gtest.h>

#include <future>
#include <string>

#include "foundation/tasks/Timer.h"

namespace {

using Qz::Foundation::Task;
using Qz::Foundation::Timer;

constexpr uint32_t hourMs = 3600 * 1000;

TEST(Timer, CallsBackInOrderOfDueTimes) {
  std::string order;
  std::promise<void> last;
  Timer timer;
  // Still pending when the timer is destroyed, which must neither wait an hour nor call it.
  timer.Schedule([&] { order += "never"; }, hourMs, nullptr);
  timer.Schedule([&] { order += "c", last.set_value(); }, 300, nullptr);
  timer.Schedule([&] { order += "a"; }, 20, nullptr);
  timer.Schedule([&] { order += "b"; }, 100, nullptr);
  last.get_future().wait();
  EXPECT_EQ(order, "abc");
}

TEST(Timer, CallsNotBeforeTheDelayHasPassed) {
  using Clock = std::chrono::steady_clock;
  std::promise<Clock::time_point> called;
  Timer timer;
  const auto start = Clock::now();
  // A callback may schedule the next one.
  timer.Schedule([&] { timer.Schedule([&] { called.set_value(Clock::now()); }, 20, nullptr); }, 10,
                 nullptr);
  // 10 ms and then 20 ms make at least 30; there is no upper bound, as a busy machine may be late.
  EXPECT_GE(called.get_future().get() - start, std::chrono::milliseconds(30));
}

TEST(Timer, CancelsOneEntryAtATime) {
  const auto task = std::make_shared<Task>();
  Timer timer;
  timer.Schedule([] {}, hourMs, task);
  timer.Schedule([] {}, hourMs, task);
  EXPECT_FALSE(timer.Cancel(std::make_shared<Task>()));
  EXPECT_FALSE(timer.Cancel(nullptr));
  // Each call removes one of the two entries, so the third finds none.
  EXPECT_TRUE(timer.Cancel(task));
  EXPECT_TRUE(timer.Cancel(task));
  EXPECT_FALSE(timer.Cancel(task));
}

TEST(Timer, DropsItsEntriesWhenItStops) {
  const auto task = std::make_shared<Task>();
  Timer timer;
  timer.Schedule([] { FAIL(); }, hourMs, task);
  timer.Stop();
  EXPECT_EQ(task.use_count(), 1);
  timer.Schedule([] { FAIL(); }, 1, task);
  // A stopped timer keeps no reference to a new task.
  EXPECT_EQ(task.use_count(), 1);
}

}  // namespace
