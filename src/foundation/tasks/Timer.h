#pragma once

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include "foundation/tasks/TaskManager.h"

namespace Qz::Foundation {

// Holds callbacks until they are due and calls them on its one thread, so they must be short. Any
// thread may call it, callbacks included; only Stop must come from another thread.
class Timer {
 public:
  Timer();
  ~Timer();

  // The task is the handle by which Cancel finds the entry. Entries due at the same time keep their
  // order. After Stop nothing is taken.
  void Schedule(std::function<void()> callback, uint32_t delayInMs, std::shared_ptr<Task> task);
  // Drops the task's first entry; false if it has none.
  bool Cancel(const std::shared_ptr<Task>& task);
  // Drops all entries and ends the thread.
  void Stop();

 private:
  using Clock = std::chrono::steady_clock;  // device clocks get set

  struct TimeTask {
    std::function<void()> callback;
    std::shared_ptr<Task> task;
  };

  void TimerProc();
  // Waits for the next due entry; none once the timer has stopped.
  std::optional<TimeTask> GetExpiredTask();

  std::mutex m_lock;
  std::condition_variable m_changed;
  std::multimap<Clock::time_point, TimeTask> m_entries;  // by due time; guarded by m_lock
  bool m_stopped = false;                                // guarded by m_lock
  std::thread m_thread;
};

}  // namespace Qz::Foundation
