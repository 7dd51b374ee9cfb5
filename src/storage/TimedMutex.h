#pragma once

#include <chrono>
#include <condition_variable>
#include <mutex>

namespace Qz::Common {

// std::timed_mutex for standard guards, in terms that the thread sanitizer follows: it takes no
// note of the lock that std::timed_mutex gets before its time-out.
class TimedMutex {
 public:
  void lock() {
    std::unique_lock guard(lock_);
    free_.wait(guard, [this] { return !taken_; });
    taken_ = true;
  }
  bool try_lock_for(std::chrono::milliseconds timeout) {
    std::unique_lock guard(lock_);
    if (!free_.wait_for(guard, timeout, [this] { return !taken_; })) return false;
    taken_ = true;
    return true;
  }
  void unlock() {
    {
      const std::lock_guard guard(lock_);
      taken_ = false;
    }
    free_.notify_one();
  }

 private:
  std::mutex lock_;
  std::condition_variable free_;
  bool taken_ = false;  // guarded by lock_
};

}  // namespace Qz::Common
