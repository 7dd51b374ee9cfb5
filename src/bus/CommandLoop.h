#pragma once

#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <string>

namespace Qz::EventManager {

// One unit of queued work. It lets no exception escape.
class Command {
 public:
  virtual ~Command() = default;
  virtual void run() = 0;
  virtual std::string debug_str() const = 0;
};

// A first-in first-out queue of commands and the loop that runs them. Any thread may schedule and
// stop, a running command too; one thread at a time may run the loop. No lock is held while a
// command runs.
class CommandLoop {
 public:
  void schedule(const std::shared_ptr<Command>& command);

  // Runs commands until `stop`. A budget other than 0 also ends it once the process has used that
  // many milliseconds of processor time, or the queue has stayed empty for what is left of them.
  void run(unsigned budgetMs);

  // Runs the oldest command; false when there was none.
  bool runNextCommand();

  // Ends exactly one run: the present one or, when there is none, the next one as it starts. What
  // is still queued stays queued.
  void stop();

  // Prints a line for each command that takes longer than this; 0, as at the start, prints none.
  void logSlowCommands(double thresholdSeconds) { slowThreshold_ = thresholdSeconds; }

 private:
  bool waitForWork(unsigned budgetMs, int remainingMs);

  std::mutex queueLock_;
  std::condition_variable wakeUp_;              // with queueLock_
  std::deque<std::shared_ptr<Command>> queue_;  // guarded by queueLock_
  // What the running thread has taken from the queue, all at once to spare publishers the lock.
  std::deque<std::shared_ptr<Command>> taken_;
  std::atomic<bool> stopRequested_ = false;  // set under queueLock_
  std::atomic<double> slowThreshold_ = 0;
};

}  // namespace Qz::EventManager
