/*
 * Passes commands from any thread to the one that runs the loop. schedule() and stop() change the
 * shared state under queueLock_ and wake the loop; run() calls runNextCommand() and, when that
 * finds nothing, sleeps in waitForWork().
 */
#include "bus/CommandLoop.h"

#include <time.h>

#include <chrono>
#include <cstdint>
#include <cstdio>

namespace Qz::EventManager {
namespace {

// std::clock would wrap after some 36 minutes where clock_t has 32 bits.
std::int64_t processorTimeMs() {
  timespec time{};
  clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
  return std::int64_t{time.tv_sec} * 1000 + time.tv_nsec / 1'000'000;
}

void runMeasured(Command& command, double thresholdSeconds) {
  using namespace std::chrono;
  const auto start = steady_clock::now();
  command.run();
  const auto elapsed = duration_cast<milliseconds>(steady_clock::now() - start);
  const int ms = static_cast<int>(elapsed.count());
  if (ms > thresholdSeconds * 1000)
    std::printf("%s took %d.%03d sec\n", command.debug_str().c_str(), ms / 1000, ms % 1000);
}

}  // namespace

void CommandLoop::schedule(const std::shared_ptr<Command>& command) {
  const std::lock_guard guard(queueLock_);
  queue_.push_back(command);
  wakeUp_.notify_all();
}

void CommandLoop::stop() {
  const std::lock_guard guard(queueLock_);
  // Set under the lock so that a loop between its check and its sleep can't miss the wake-up.
  stopRequested_ = true;
  wakeUp_.notify_all();
}

bool CommandLoop::runNextCommand() {
  // What is in taken_ is older than anything in queue_, so it is used up first, and without the
  // lock.
  if (taken_.empty()) {
    const std::lock_guard guard(queueLock_);
    taken_.swap(queue_);
  }
  if (taken_.empty()) return false;
  // Moved out, so the command lives until it has run although its slot is gone.
  const std::shared_ptr<Command> command = std::move(taken_.front());
  taken_.pop_front();
  if (const double threshold = slowThreshold_; threshold > 0)
    runMeasured(*command, threshold);
  else
    command->run();
  return true;
}

void CommandLoop::run(unsigned budgetMs) {
  const std::int64_t start = budgetMs ? processorTimeMs() : 0;
  int remainingMs = static_cast<int>(budgetMs);
  while (budgetMs == 0 || remainingMs > 0) {
    // The exchange clears the request, which would otherwise end the next run as well.
    if (stopRequested_.exchange(false)) return;
    if (!runNextCommand() && !waitForWork(budgetMs, remainingMs)) return;
    // Falls below zero when a command overran: 60 ms used of a budget of 50 leaves -10 and ends
    // the loop.
    if (budgetMs) remainingMs = static_cast<int>(budgetMs - (processorTimeMs() - start));
  }
}

// False when the wait reached its deadline.
bool CommandLoop::waitForWork(unsigned budgetMs, int remainingMs) {
  std::unique_lock guard(queueLock_);
  const auto wanted = [this] { return !queue_.empty() || stopRequested_; };
  if (budgetMs) return wakeUp_.wait_for(guard, std::chrono::milliseconds(remainingMs), wanted);
  wakeUp_.wait(guard, wanted);
  return true;
}

}  // namespace Qz::EventManager
