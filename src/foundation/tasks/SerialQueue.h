#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <memory>
#include <mutex>

namespace Qz::Foundation {

// Runs work one piece at a time, in the order in which it was posted, on the task manager's workers
// at medium priority: what only such work touches needs no lock. Any thread may post. It is owned
// by a shared pointer; work that has not begun when the last one goes is dropped.
class SerialQueue : public std::enable_shared_from_this<SerialQueue> {
 public:
  void post(std::function<void()> work);
  // The work takes its place in the queue when the time has passed.
  void postAfter(uint32_t delayMs, std::function<void()> work);

 private:
  void postTurn();
  void runNext();

  std::mutex lock_;                            // guards the next; taken before the task manager's
  std::deque<std::function<void()>> waiting_;  // the one that runs stays at the front
};

}  // namespace Qz::Foundation
