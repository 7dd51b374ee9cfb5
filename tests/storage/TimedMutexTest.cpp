/*
 * Checks that locking with a time limit fails while another thread holds the mutex and succeeds
 * once it is free.
 */
#include <gtest/gtest.h>

#include <future>

#include "storage/TimedMutex.h"

namespace {

using namespace std::chrono_literals;

TEST(TimedMutex, GivesUpAfterItsTimeout) {
  Qz::Common::TimedMutex mutex;
  const auto takenElsewhere = [&](std::chrono::milliseconds timeLimit) {
    return std::async(std::launch::async, [&mutex, timeLimit] {
      const std::unique_lock guard(mutex, timeLimit);
      return guard.owns_lock();
    });
  };
  mutex.lock();
  EXPECT_FALSE(takenElsewhere(1ms).get());
  // Succeeds whether its thread begins to wait before or after the unlock.
  std::future<bool> patient = takenElsewhere(1h);
  mutex.unlock();
  EXPECT_TRUE(patient.get());
  EXPECT_TRUE(takenElsewhere(0ms).get());
}

}  // namespace
