/*
 * Checks the pool below the task manager: its jobs, its idle state, its resizing and its recovery
 * from jobs that throw. Workers change state on their own threads, so the tests poll the counts or
 * wait for a latch or promise.
 */
#include <gtest/gtest.h>

#include <future>
#include <latch>
#include <stdexcept>
#include <thread>
#include <vector>

#include "foundation/tasks/threadpool/ThreadPool.h"

namespace {

using Pool = threadpool::thread_pool<>;

template <class Condition>
void waitUntil(Condition condition) {
  while (!condition()) std::this_thread::yield();
}

TEST(ThreadPool, RunsEveryJobInOrderBeforeItShutsDown) {
  std::vector<int> ran;
  {
    // One worker keeps the order and makes a lock needless. The pool's destructor finishes all 100
    // jobs before the vector is read.
    Pool pool(1);
    for (int job = 0; job < 100; ++job) pool.schedule([&ran, job] { ran.push_back(job); });
  }
  std::vector<int> expected(100);
  for (int job = 0; job < 100; ++job) expected[job] = job;
  EXPECT_EQ(ran, expected);
}

TEST(ThreadPool, StartsWithAllWorkersAndBecomesIdle) {
  Pool pool(12);
  EXPECT_EQ(pool.size(), 12u);
  waitUntil([&] { return pool.active() == 0; });
}

TEST(ThreadPool, EndsOnlyTheSurplusWorkersWhenItShrinks) {
  std::latch together(8);  // opens only if eight workers are left
  Pool pool(12);
  waitUntil([&] { return pool.active() == 0; });
  EXPECT_TRUE(pool.size_controller().resize(8));
  waitUntil([&] { return pool.size() <= 8 && pool.active() == 0; });
  EXPECT_EQ(pool.size(), 8u);
  // Each job waits until eight have arrived, so they pass only if eight workers run at once.
  for (int job = 0; job < 8; ++job) pool.schedule([&] { together.arrive_and_wait(); });
  together.wait();
}

TEST(ThreadPool, ReplacesAWorkerWhoseJobThrew) {
  std::promise<void> ran;
  Pool pool(1);
  pool.schedule([] { throw std::runtime_error("job"); });
  pool.schedule({});
  pool.schedule([&] { ran.set_value(); });
  ran.get_future().wait();
  EXPECT_EQ(pool.size(), 1u);
}

TEST(ThreadPool, CannotBeResizedAfterItsEnd) {
  auto pool = std::make_unique<Pool>(2);
  // The controller outlives the pool and has to notice that it is gone.
  auto controller = pool->size_controller();
  pool.reset();
  EXPECT_FALSE(controller.resize(3));
}

}  // namespace
